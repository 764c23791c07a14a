import { expect, onTestFinished, test } from 'vitest';
import { freeQuota } from '../../test/support/agent/router-model.ts';
import { openComponentPage } from '../../test/support/window/component-page.ts';

async function openTask() {
  const opened = await openComponentPage(new URL('task.fixture.tsx', import.meta.url));
  onTestFinished(async () => opened[Symbol.asyncDispose]());
  const { page } = opened;
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await button('Send').waitFor();
  return {
    page,
    button,
    settings: () => page.evaluate('host.app.chatSettings.taskSettings()'),
    focused: () =>
      page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent),
    async press(...keys: readonly string[]) {
      for (const key of keys) await page.keyboard.press(key);
    },
  };
}

test('models are found, starred and chosen with the keyboard alone', async () => {
  const { page, button, settings, focused, press } = await openTask();
  const listed = () => page.locator('.model-row-name').allTextContents();
  await button('Models').press('Enter');
  await expect.poll(focused).toBe('Search by name or provider');
  expect(await listed()).toEqual(['qwen-free', 'gpt-deep', 'qwen-mute', 'qwen-paid']);

  await press('ArrowUp', 'ArrowUp');
  expect(await focused()).toBe('qwen-mute, Qwen, The agent needs tools');
  await press('Enter', 'ArrowDown', 'Tab', 'Enter');
  await expect.poll(listed).toEqual(['qwen-free', 'qwen-paid', 'gpt-deep', 'qwen-mute']);
  expect(await settings()).toMatchObject({ modelId: 'gpt-deep' });
  expect(await focused()).toBe('Search by name or provider');

  // Beside favourites only the group of the chosen model is open, until a search opens all.
  await press('Escape', 'Enter');
  await expect.poll(focused).toBe('Search by name or provider');
  expect(await listed()).toEqual(['qwen-free', 'qwen-paid', 'gpt-deep']);
  await page.keyboard.type('mute');
  expect(await listed()).toEqual(['qwen-mute']);
  await press('Enter', 'Control+A');
  await page.keyboard.type('paid\n');
  await expect.poll(settings).toMatchObject({ modelId: 'qwen-paid', reasoningEffort: null });
  expect([await focused(), await page.getByRole('dialog').count()]).toEqual(['Models', 0]);
});

test('the reasoning level follows keys at once, and a drag only when it is let go', async () => {
  const { page, button, settings } = await openTask();
  const slider = page.getByRole('slider');
  const shown = () => slider.getAttribute('aria-valuetext');
  await button('Models').click();
  await slider.press('End');
  await slider.press('ArrowRight');
  expect(await settings()).toMatchObject({ reasoningEffort: 'high' });

  await slider.getByText('Low').hover();
  await page.mouse.down();
  await page.mouse.move(0, 0);
  await expect.poll(shown).toBe('Off');
  await page.evaluate('dispatchEvent(new Event("blur"))');
  await expect.poll(shown).toBe('High');
  await page.mouse.up();
  expect(await settings()).toMatchObject({ reasoningEffort: 'high' });

  await slider.getByText('Off').dragTo(slider.getByText('Low'));
  expect(await settings()).toMatchObject({ reasoningEffort: 'low' });
});

test("the first folder is the task's place, and the next one when it is removed", async () => {
  const { page, button, settings, focused } = await openTask();
  const recent = () => page.locator('.recent-folders-row').allTextContents();
  await page.evaluate('host.answers["sandbox.pickFolder"] = "/picked"');
  await button('Folders').click();
  await button('r2').click();
  expect(await recent()).toEqual(['r1', 'r3', 'r4', 'r5', 'r6']);
  await button('Add folder').click();
  await button('Add folder').click();
  await button('Access: picked — Read only').click();
  await page.getByRole('menuitemradio', { name: 'Read and write' }).click();
  const picked = { path: '/picked', mode: 'rw' };
  expect(await settings()).toMatchObject({
    folders: [{ path: '/recent/r2', mode: 'ro' }, picked],
    projectPath: '/recent/r2',
    projectId: null,
  });

  await button('Remove folder').first().click();
  expect(await settings()).toMatchObject({ folders: [picked], projectPath: '/picked' });
  expect(await focused()).toContain('Add folder');
  expect(await page.evaluate('host.app.store.get().settings.recentFolders')).toHaveLength(8);
});

test('a double click gives the task one folder, not also the one that moves up', async () => {
  const { button, settings } = await openTask();
  await button('Folders').click();
  await button('r1').click();
  await button('r4').dblclick();
  expect(await settings()).toMatchObject({
    folders: [{ path: '/recent/r1' }, { path: '/recent/r4' }],
  });
});

test("a project's folders can't be removed, and a full task takes no more", async () => {
  const { page, button } = await openTask();
  const folders = Array.from({ length: 31 }, (_, index) => ({ path: `/${index}`, mode: 'ro' }));
  await page.evaluate(`(() => {
    const { chats, chatSettings } = host.app;
    chats.newChat('/site');
    const folders = [...${JSON.stringify(folders)}, ...chatSettings.taskSettings().folders];
    return chatSettings.updateTaskSettings({ folders });
  })()`);
  await button('Folders').click();
  const project = page.getByRole('region', { name: 'Folders of «Site»' });
  await project.getByRole('img', { name: 'Project folder' }).waitFor();
  expect(await button('Remove folder').count()).toBe(31);
  expect([await button('Add folder').isEnabled(), await button('r1').isEnabled()]).toEqual([
    false,
    false,
  ]);
});

test('nothing is sent until the switch to the paid model is through, and a refusal is shown', async () => {
  const { page, button } = await openTask();
  const banner = page.getByRole('status').filter({ hasText: 'Free limit reached' });
  const show = (chatId: string | null) =>
    page.evaluate(`host.app.store.patch({ activeChatId: ${JSON.stringify(chatId)} })`);
  const switchModel = async () => {
    await page.evaluate('void (window.answer = host.hold("agent.updateSettings"))');
    await button('Use paid').click();
    await expect.poll(() => banner.getAttribute('aria-busy')).toBe('true');
    expect(await button('Send').isEnabled()).toBe(false);
  };
  const balance = { available: 5, freeQuota: freeQuota(0) };
  await page.evaluate(`host.app.store.patch({ balance: ${JSON.stringify(balance)} })`);
  await show('free');

  await switchModel();
  await page.evaluate('answer(new Error("unknown chat"))');
  await banner.locator('.free-quota-banner-error').waitFor();
  await switchModel();
  await show(null);
  await expect.poll(() => button('Send').isEnabled()).toBe(true);
  await show('free');
  await expect.poll(() => button('Send').isEnabled()).toBe(false);
  await page.evaluate('answer()');
  await banner.waitFor({ state: 'detached' });
  expect(await button('Send').isEnabled()).toBe(true);
});

test('a level that the computer lacks cannot be chosen, and tells what it needs', async () => {
  const { page, button, settings } = await openTask();
  await button('Isolation').click();
  await page.getByText('sudo apt install bubblewrap socat').waitFor();
  const sandbox = page.getByRole('radio', { name: /^Process sandbox/ });
  expect(await sandbox.isDisabled()).toBe(true);
  expect(await settings()).toMatchObject({ isolation: 'none' });

  // It has been installed meanwhile.
  await page.evaluate(`host.answers['sandbox.isolationLevels'] = { process: null }`);
  await page.keyboard.press('Escape');
  await button('Isolation').click();
  await sandbox.click();
  expect(await settings()).toMatchObject({ isolation: 'process' });
});
