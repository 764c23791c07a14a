import { AxeBuilder } from '@axe-core/playwright';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

async function openOverlays() {
  const opened = await openComponentPage(new URL('overlays.fixture.tsx', import.meta.url));
  const { page } = opened;
  await page.setViewportSize({ width: 800, height: 600 });
  await page.getByRole('button', { name: 'Open dialog' }).waitFor();
  return {
    page,
    press: async (...keys: readonly string[]) => {
      for (const key of keys) await page.keyboard.press(key);
    },
    focused: () => page.evaluate(FOCUSED),
    [Symbol.asyncDispose]: () => opened[Symbol.asyncDispose](),
  };
}

const FOCUSED = `(({ activeElement: element }) =>
  element.ariaLabel ?? element.querySelector('h2')?.textContent ?? element.textContent)(document)`;

async function violations(page: Page): Promise<readonly string[]> {
  const results = await new AxeBuilder({ page }).disableRules(['region']).setLegacyMode().analyze();
  return results.violations.flatMap(({ id, nodes }) =>
    nodes.map(({ target }) => `${id} ${target}`),
  );
}

/** What a screen reader finds in the page. */
function heard(page: Page): Promise<string> {
  return page.locator('body').ariaSnapshot();
}

test('a dialog, its menu and a question above both give the focus back one by one', async () => {
  await using overlays = await openOverlays();
  const { page, press, focused } = overlays;
  await press('Tab', 'Enter');
  expect(await focused()).toBe('Name');
  await press('Tab', 'Enter');
  expect(await focused()).toBe('RenameF2');
  expect(await heard(page)).not.toMatch(/Task"|Open dialog/);
  expect(await violations(page)).toEqual([]);
  await press('End', 'Enter');
  expect(await focused()).toBe('Отмена');
  expect(await heard(page)).not.toMatch(/Task|Open dialog/);
  expect(await violations(page)).toEqual([]);
  await press('Tab');
  expect(await focused()).toBe('Delete for good');
  await press('Tab');
  expect(await focused()).toBe('Закрыть');
  await press('Shift+Tab');
  expect(await focused()).toBe('Delete for good');
  await press('Escape');
  expect(await focused()).toBe('More');
  await press('Escape');
  expect(await focused()).toBe('Open dialog');
  await expect.poll(() => heard(page)).not.toContain('dialog "');
});

test('the focus stays near when what had it goes away', async () => {
  await using overlays = await openOverlays();
  const { page, press, focused } = overlays;
  await press('Tab', 'Enter', 'Tab', 'Enter', 'End', 'Enter');
  expect(await focused()).toBe('Отмена');
  await page.evaluate('setHasRow(false)');
  await press('Escape');
  expect(await focused()).toBe('Name');

  await page.evaluate('document.activeElement.blur()');
  await press('Tab');
  expect(await focused()).toBe('Закрыть');
  await page.evaluate('document.activeElement.blur()');
  await press('Escape');
  expect(await focused()).toBe('Open dialog');
});

test('a press outside closes a popover, one in what it opened does not', async () => {
  await using overlays = await openOverlays();
  const { page, press } = overlays;
  const popover = page.getByLabel('Options');
  const question = page.getByRole('dialog', { name: 'Delete it?' });
  const anchor = page.getByText('Options');
  await anchor.click();
  await page.getByRole('combobox').click();
  await page.getByRole('option', { name: 'Slow' }).click();
  expect(await page.getByRole('combobox').textContent()).toBe('Slow');

  await page.getByRole('button', { name: 'Reset' }).click();
  await question.getByText("can't be undone").click();
  await question.getByRole('button', { name: 'Delete for good' }).click();
  await page.mouse.click(5, 300);
  await press('Escape');
  expect(await question.isVisible()).toBe(true);
  await page.evaluate('setBusy(false)');
  // There the window is moved.
  await page.mouse.click(5, 5);
  expect(await question.isVisible()).toBe(true);
  await page.mouse.click(5, 300);
  await expect.poll(() => question.count()).toBe(0);
  expect(await popover.isVisible()).toBe(true);

  await anchor.click();
  await expect.poll(() => popover.count()).toBe(0);
  await anchor.click();
  await page.mouse.click(700, 500);
  await expect.poll(() => popover.count()).toBe(0);
});

test('a dialog that opens again while it fades out takes the focus again', async () => {
  await using overlays = await openOverlays();
  const { page, press, focused } = overlays;
  await page.addStyleTag({ content: ':root { --motion-calm: 500ms }' });
  await press('Tab', 'Enter', 'Escape');
  expect(await focused()).toBe('Open dialog');
  await press('Enter');
  expect(await focused()).toBe('Name');
  await page.waitForTimeout(600);
  expect(await page.getByRole('dialog').isVisible()).toBe(true);
});

test('floating boxes stay in the window and keep their place while it changes', async () => {
  await using overlays = await openOverlays();
  const { page, press } = overlays;
  const menu = page.getByRole('menu');
  const edges = async () => {
    const box = await menu.boundingBox();
    return box && { right: box.x + box.width, bottom: box.y + box.height };
  };
  await page.mouse.click(790, 590, { button: 'right' });
  expect(await edges()).toEqual({ right: 792, bottom: 592 });
  await page.setViewportSize({ width: 600, height: 90 });
  await expect.poll(edges).toEqual({ right: 592, bottom: 82 });
  await press('End');
  const scrolled = () => menu.evaluate(element => element.scrollTop);
  const before = await scrolled();
  expect(before).toBeGreaterThan(0);
  await page.setViewportSize({ width: 500, height: 90 });
  await expect.poll(edges).toEqual({ right: 492, bottom: 82 });
  expect(await scrolled()).toBe(before);
});
