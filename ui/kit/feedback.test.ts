import { expect, test } from 'vitest';
import { openComponentPage, stopClock } from '../../test/support/window/component-page.ts';

const fixture = new URL('feedback.fixture.tsx', import.meta.url);

test('a failure is told once for each text, and only what can be done about it stays in place', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const sent = () => page.evaluate('sent');
  await expect.poll(sent).toEqual(['Failed:one']);
  await page.evaluate('show("one"); show("two")');
  await expect.poll(sent).toEqual(['Failed:one', 'Failed:two']);
  expect(await page.getByRole('alert').count()).toBe(0);
  expect(await page.getByText('retry').count()).toBe(1);
  expect(await page.getByRole('status').textContent()).toBe('beware');
});

test('only the newest copy of the text that is shown says how it went', async () => {
  await using opened = await openComponentPage(fixture);
  const { page } = opened;
  const button = page.getByRole('button');
  const state = () => button.textContent();
  await stopClock(page);
  await button.click();
  await button.click();
  await page.evaluate('writes[0].reject(new Error("refused"))');
  await expect.poll(state).toBe('copying');
  await page.evaluate('writes[1].resolve()');
  await expect.poll(state).toBe('copied');
  await page.clock.runFor(1500);
  await expect.poll(state).toBe('idle');

  await button.click();
  await page.evaluate('show("two")');
  await expect.poll(state).toBe('idle');
  await page.evaluate('writes[2].resolve()');
  expect(await state()).toBe('idle');
});

test('a line counts as cut once more than a pixel of it is missing', async () => {
  await using opened = await openComponentPage(fixture);
  const cut = () => opened.page.locator('.is-cut').allTextContents();
  await expect.poll(cut).toEqual(['102', '102']);
});
