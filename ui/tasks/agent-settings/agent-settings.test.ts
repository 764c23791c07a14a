import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage, stopClock } from '../../../test/support/window/component-page.ts';

async function openPanel() {
  const opened = await openComponentPage(new URL('agent-settings.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  const button = (name: string | RegExp) => page.getByRole('button', { name });
  await button(/^Agent settings: /).click();
  return {
    page,
    button,
    saved: () =>
      page.evaluate(`host.argumentsOf('agent.updateSettings').map(
        ([chatId, { subagents, permissionRules }]) =>
          [chatId, subagents?.maxParallel ?? permissionRules.map(({ pattern }) => pattern).join()],
      )`),
  };
}

test('quick steps are sent once, to the chat for which they were made', async () => {
  const { page, button, saved } = await openPanel();
  await stopClock(page);
  for (let step = 0; step < 3; step++) await button('More subagents').click();
  await page.evaluate('host.app.chats.selectChat("second")');
  await expect.poll(saved).toEqual([['first', 7]]);
  await button('Agent settings: up to 4 subagents at once').click();
  await button('Fewer subagents').click();
  await page.keyboard.press('Escape');
  expect(await saved()).toEqual([
    ['first', 7],
    ['second', 3],
  ]);
});

test('rules from the settings stay as they are above those of the chat, which can be moved', async () => {
  const { page, button, saved } = await openPanel();
  await button(/^Permission rules From settings: 1, in this chat: 1/).click();
  const dialog = page.getByRole('dialog');
  const check = dialog.getByRole('textbox', { name: 'Check' });
  const verdict = dialog.getByRole('status');
  await check.fill(' git push origin main ');
  await expect.poll(() => verdict.textContent()).toBe('Deniesrule “*” applies');
  await button('Remove rule *').click();
  await expect.poll(() => verdict.textContent()).toBe('Asksrule “git push*” from settings applies');

  const pattern = dialog.getByRole('textbox', { name: 'Pattern' });
  await pattern.fill('{env:HOME}');
  expect(await button('Rule').last().isDisabled()).toBe(true);
  await pattern.fill(' rm * ');
  await pattern.press('Enter');
  await button('Allow tests').click();
  await button('Up').last().press('Enter');
  expect(await page.evaluate('document.activeElement.ariaLabel')).toBe('Down');
  await button('Save').click();
  await expect.poll(saved).toEqual([['first', 'git push*,npm test*,rm *']]);
});

test('a chat that works by the rules of its server can’t be made to plan', async () => {
  const { page, button } = await openPanel();
  const plan = page.getByRole('switch', { name: 'Plan mode' });
  for (const [chatId, isOpen] of [
    ['ruled', false],
    ['agreed', true],
  ]) {
    await page.evaluate(`host.app.chats.selectChat("${chatId}")`);
    await button(/^Agent settings: /).click();
    await plan.waitFor();
    expect(await plan.isEnabled()).toBe(isOpen);
  }
});
