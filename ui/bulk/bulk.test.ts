import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

const fixture = new URL('bulk.fixture.tsx', import.meta.url);

const box = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true });
const selected = (page: Page) =>
  page.locator('p [aria-checked="true"]').evaluateAll(boxes => boxes.map(one => one.ariaLabel));
const keyboard = async (page: Page, ...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};

test('rows are selected one by one, as a range, and by the keyboard', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  await box(page, 'two').click({ modifiers: ['Shift'] });
  await expect.poll(() => selected(page)).toEqual(['two']);
  await box(page, 'four').click({ modifiers: ['Shift'] });
  await expect.poll(() => selected(page)).toEqual(['two', 'three', 'four']);
  expect(await box(page, 'All').getAttribute('aria-checked')).toBe('mixed');
  await box(page, 'three').press('Space');
  await expect.poll(() => selected(page)).toEqual(['two', 'four']);

  await keyboard(page, 'Control+a');
  await expect.poll(async () => (await selected(page)).length).toBe(5);
  // In a field the same keys are about its text.
  await page.getByLabel('Search').focus();
  await keyboard(page, 'Delete', 'Escape');
  await expect.poll(async () => (await selected(page)).length).toBe(5);
  expect(await page.getByRole('alertdialog').count()).toBe(0);
  await box(page, 'one').focus();
  await keyboard(page, 'Escape');
  await expect.poll(() => page.getByRole('toolbar').count()).toBe(0);
});

test('what an action could not do stays selected, and what it did can be taken back', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  for (const row of ['two', 'three', 'four']) await box(page, row).click();
  await keyboard(page, 'Delete');
  const question = page.getByRole('alertdialog');
  await expect
    .poll(() => question.getByRole('listitem').allTextContents())
    .toEqual(['two', 'three']);
  await question.getByText('Yes').click();
  await expect.poll(() => selected(page)).toEqual([]);
  await page.evaluate('finish()');

  const notice = page.getByRole('status');
  await expect.poll(() => notice.textContent()).toContain('Deleted: 1.');
  expect(await selected(page)).toEqual(['three', 'four']);
  await notice.getByRole('button').click();
  expect(await page.evaluate('undone')).toEqual([['two']]);
  await expect.poll(() => notice.count()).toBe(0);

  // Nothing was done, so there is nothing to take back.
  await page.getByRole('button', { name: 'Archive' }).click();
  await expect.poll(() => notice.textContent()).toContain('Archived: 0.');
  expect(await notice.getByRole('button').count()).toBe(0);
  expect(await selected(page)).toEqual(['three', 'four']);
});
