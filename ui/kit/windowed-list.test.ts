import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

const fixture = new URL('windowed-list.fixture.tsx', import.meta.url);

function row(page: Page, id: number) {
  return page.getByRole('textbox', { name: `row ${id}`, exact: true });
}

/** How far the end is below what can be seen. */
function below(page: Page): Promise<number> {
  return page
    .locator('.scroller')
    .evaluate(
      ({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight,
    );
}

test.each([false, true])('only rows near the screen are drawn (own root: %s)', async ownRoot => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const drawn = () => page.getByRole('textbox').count();
  await page.evaluate(`show(0, 40, 50, { ownRoot: ${ownRoot} })`);
  await expect.poll(drawn).toBe(40);
  await page.evaluate(`show(0, 1000, 50, { ownRoot: ${ownRoot} })`);
  // 500 pixels of the window and 1000 on either side.
  await expect.poll(drawn).toBeLessThanOrEqual(32);
  await page.evaluate('scrollTo(25_000)');
  await expect.poll(() => row(page, 480).count()).toBe(1);
  await expect.poll(drawn).toBeLessThanOrEqual(52);
  expect(await below(page)).toBe(24_500);
});

test('a row in use stays, however far it is scrolled away, until it is left', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await page.evaluate('show(0, 1000)');
  await row(page, 5).fill('half a sen');
  await page.getByText('text 7').dblclick();
  await row(page, 5).focus();
  await page.evaluate('scrollTo(25_000)');
  await expect.poll(() => row(page, 500).count()).toBe(1);
  await expect.poll(() => row(page, 9).count()).toBe(0);
  expect(await row(page, 5).inputValue()).toBe('half a sen');
  await page.evaluate('document.activeElement.blur(); getSelection().empty()');
  await expect.poll(() => row(page, 5).count()).toBe(0);
});

test('a list that is read at its end stays there while it grows, and only then', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await page.evaluate('show(0, 100)');
  await page.evaluate('scrollTo(1e6)');
  await expect.poll(() => row(page, 99).count()).toBe(1);
  await page.evaluate('show(0, 100, 400)');
  await expect.poll(() => below(page)).toBe(0);
  await page.evaluate('show(0, 101, 400)');
  await expect.poll(() => below(page)).toBe(0);

  await page.locator('.scroller').hover();
  await page.mouse.wheel(0, -100);
  await expect.poll(() => below(page)).toBe(100);
  await page.evaluate('show(0, 101, 700)');
  await expect.poll(() => below(page)).toBe(400);
});

test('a list opens at its beginning, also when its rows turn out higher than expected', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await page.evaluate('show(0, 45, 50, { estimate: 5, ownRoot: true })');
  await expect.poll(() => row(page, 25).count()).toBe(1);
  await expect.poll(() => row(page, 40).count()).toBe(0);
  expect(await page.locator('.scroller').evaluate(scroller => scroller.scrollTop)).toBe(0);
});

test.each([
  ['long', 500],
  ['short', 970],
])('rows of a %s list are the same when older ones come in front of them', async (_, first) => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await page.evaluate(`show(${first}, 1000)`);
  await page.evaluate('scrollTo(1e6)');
  const element = await page.locator('.virtual-row', { has: row(page, 995) }).elementHandle();
  await page.evaluate('show(0, 1000)');
  await page.evaluate('scrollTo(1e6)');
  await expect.poll(() => row(page, 975).count()).toBe(1);
  expect(await element?.evaluate(({ isConnected }) => isConnected)).toBe(true);
});

test('text in placeholders does not change under a selection', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await page.evaluate('show(0, 100, 50, { selectablePlaceholder: true })');
  const far = page.getByText('plain 60');
  await far.evaluate(element => getSelection()?.selectAllChildren(element));
  await page.evaluate('scrollTo(2800)');
  await expect.poll(() => row(page, 61).count()).toBe(1);
  expect(await far.count()).toBe(1);
  await page.evaluate('getSelection().empty()');
  await expect.poll(() => row(page, 60).count()).toBe(1);
});
