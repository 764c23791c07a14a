import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

async function openSettings(place: 'desktop' | 'web' | 'controlled', answers = {}) {
  const opened = await openComponentPage(new URL('settings.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate(`show('${place}', ${JSON.stringify(answers)})`);
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('heading', { level: 3 }).waitFor();
  return {
    page,
    dialog,
    search: dialog.getByRole('textbox').first(),
    heading: dialog.getByRole('heading', { level: 3 }),
    target: page.locator('.settings-search-target'),
    current: dialog.locator('[aria-current]'),
    button: (name: string) => dialog.getByRole('button', { name, exact: true }),
    focused: () =>
      page.evaluate('document.activeElement.ariaLabel ?? document.activeElement.textContent'),
  };
}

test.each([
  ['desktop', 'en'],
  ['desktop', 'ru'],
  ['web', 'ru'],
  ['controlled', 'en'],
] as const)('whatever the search finds (%s, %s) is there and marked', async (place, language) => {
  const { page } = await openSettings(place, { 'settings.load': { language } });
  expect(await page.evaluate('lostSettings()')).toEqual([]);
});

test('Enter leads from words to the control that they name, which is marked for a moment', async () => {
  const { page, dialog, search, heading, target, current, focused } = await openSettings('desktop');
  expect(await focused()).toBe('Account');
  await search.fill('  ');
  await expect.poll(() => current.textContent()).toBe('Profile');
  await search.fill('agent st');
  await expect.poll(() => heading.textContent()).toBe('Search results');
  expect(await current.count()).toBe(0);
  await search.press('Enter');
  await expect.poll(focused).toBe('Agent steps');
  expect(await target.textContent()).toBe('Agent steps');
  expect(await current.textContent()).toBe('Appearance');
  await target.waitFor({ state: 'detached' });
  await search.fill('no such thing');
  await dialog.getByText('No matching settings').waitFor();
  await search.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  await page.evaluate('host.app.openSettings("remote")');
  await heading.getByText('Account').waitFor();
  expect(await search.inputValue()).toBe('');
});
