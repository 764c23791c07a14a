import { expect, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

const fixture = new URL('choices.fixture.tsx', import.meta.url);

test('a pick list is used with the keyboard alone, and passes over what cannot be chosen', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const trigger = page.getByRole('combobox', { name: 'Fruit' });
  const list = page.getByRole('listbox', { name: 'Fruit' });
  const active = () => page.locator('.select-option.is-active').textContent();
  const press = async (...keys: readonly string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };

  await expect.poll(() => trigger.textContent()).toBe('—');
  await trigger.press('ArrowDown');
  await expect.poll(() => list.evaluate(box => box === document.activeElement)).toBe(true);
  const moves = [
    ['ArrowDown', 'Cherry'],
    ['ArrowUp', 'Apple'],
    ['ArrowUp', 'Apricot'],
    ['a', 'Apple'],
    ['A', 'Apricot'],
    ['b', 'Apricot'],
    ['Home', 'Apple'],
    ['End', 'Apricot'],
  ] as const;
  for (const [key, option] of moves) {
    await press(key);
    await expect.poll(active, { message: key }).toBe(option);
  }
  await press('Enter');
  await expect.poll(() => trigger.textContent()).toBe('Apricot');
  await expect.poll(() => trigger.evaluate(box => box === document.activeElement)).toBe(true);

  // Neither the same choice nor leaving the list changes anything.
  await press('Enter', 'Enter', 'Enter', 'ArrowDown', 'Escape', 'Enter', 'Home', 'Tab');
  await expect.poll(() => list.count()).toBe(0);
  expect(await page.evaluate('changes')).toEqual(['apricot']);
});

test('in a row of segments the arrow keys choose, and Tab passes the row in one step', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const focused = () => page.evaluate('document.activeElement.textContent');

  await page.getByRole('combobox').press('Tab');
  await expect.poll(focused).toBe('Apple');
  for (const [key, segment] of [
    ['ArrowRight', 'Cherry'],
    ['End', 'Apricot'],
    ['ArrowDown', 'Apple'],
    ['ArrowLeft', 'Apricot'],
  ] as const) {
    await page.keyboard.press(key);
    await expect.poll(focused, { message: key }).toBe(segment);
    await expect.poll(() => page.getByRole('radio', { checked: true }).textContent()).toBe(segment);
  }
  await page.keyboard.press('Shift+Tab');
  await expect.poll(focused).toBe('Apricot');
  expect(await page.evaluate('document.activeElement.role')).toBe('combobox');
});
