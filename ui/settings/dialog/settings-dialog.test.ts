import { expect, onTestFinished, test } from 'vitest';
import { routerLink, server } from '../../../test/support/records/server.ts';
import { openComponentPage, stopClock } from '../../../test/support/window/component-page.ts';
import { HIGHLIGHT_MS } from '../search/found-setting.ts';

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

test('in a browser the search finds what is on the user’s server', async () => {
  const { search, heading } = await openSettings('web', {
    'remote.list': [server({ router: routerLink('linked') })],
    'remote.defaultTarget': { kind: 'remote', connectionId: 'own', directory: '/srv' },
    'remote.serverConnectors': [],
    'memory.files': [],
  });
  for (const [words, section] of [
    ['new connector', 'Connectors'],
    ['new note', 'Memory and instructions'],
  ] as const) {
    await search.fill(words);
    await search.press('Enter');
    await expect.poll(() => heading.textContent()).toBe(section);
  }
});

test('Enter leads from words to the control that they name, which is marked for a moment', async () => {
  const { page, dialog, search, heading, target, current, focused } = await openSettings('desktop');
  expect(await focused()).toBe('Account');
  await search.fill('  ');
  await expect.poll(() => current.textContent()).toBe('Profile');
  await search.fill('agent st');
  await expect.poll(() => heading.textContent()).toBe('Search results');
  expect(await current.count()).toBe(0);
  await stopClock(page);
  await search.press('Enter');
  await expect.poll(focused).toBe('Agent steps');
  expect(await target.textContent()).toBe('Agent steps');
  expect(await current.textContent()).toBe('Appearance');
  await page.clock.runFor(HIGHLIGHT_MS);
  await target.waitFor({ state: 'detached' });
  await page.clock.resume();
  await search.fill('no such thing');
  await dialog.getByText('No matching settings').waitFor();
  await search.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  await page.evaluate('host.app.openSettings("archive")');
  await expect.poll(() => current.textContent()).toBe('Archive');
  expect(await search.inputValue()).toBe('');
});

test('the archive gives chats back and deletes them, asks only what is final, and keeps the keyboard at work', async () => {
  const { page, dialog, button, focused } = await openSettings('desktop');
  const calls = (method: string) =>
    page.evaluate(`host.argumentsOf('agent.${method}').map(String)`);
  const question = page.getByRole('dialog', { name: 'Delete this chat for good?' });
  await button('Archive').click();
  await button('Delete: Old').focus();
  await page.keyboard.press('Enter');
  await expect.poll(() => calls('remove')).toEqual(['old']);
  expect(await focused()).toBe('Bring back: Older');
  await page.keyboard.press('Enter');
  await expect.poll(() => calls('archive')).toEqual(['older,false']);
  await dialog.getByText('The archive is empty').waitFor();
  expect(await button('Delete all').isDisabled()).toBe(true);

  await button('Delete for good: Gone').click();
  await question.getByText('The chat “Gone”, its history and work folder').waitFor();
  await question.getByRole('button', { name: 'Cancel' }).click();
  expect(await calls('purge')).toEqual([]);
  await button('Delete all for good').click();
  await page.getByText('The chats (2), their history').waitFor();
  await page.locator('.dialog-foot').getByRole('button', { name: 'Delete all for good' }).click();
  await dialog.getByText('No deleted chats').waitFor();
  expect(((await calls('purge')) as string[]).sort()).toEqual(['gone', 'old']);
  await expect.poll(focused).toBe('Archive and deleted');
});
