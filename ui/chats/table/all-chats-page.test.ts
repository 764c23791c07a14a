import { expect, test } from 'vitest';
import type { ChatRecord } from '../../../src/domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { chat } from '../../../test/support/records/chat-records.ts';
import { openMainLayout } from '../../../test/support/window/main-layout.ts';

const onServer = {
  ...DEFAULT_TASK_SETTINGS,
  executionTarget: { kind: 'remote', connectionId: 's', directory: '/srv' },
} as ChatRecord['settings'];

async function openAllChats(chats: readonly ChatRecord[], settings = {}) {
  const opened = await openMainLayout({
    'agent.listChats': chats,
    'settings.load': { language: 'en', ...settings },
  });
  const { page } = opened;
  await opened.button('All chats').click();
  await page.getByRole('heading', { name: 'All chats' }).waitFor();
  return {
    ...opened,
    rows: () => expect.poll(() => page.locator('.chat-table-name').allInnerTexts()),
    select: (title: string) => page.getByRole('checkbox', { name: `Select “${title}”` }).click(),
    notice: () => expect.poll(() => page.locator('.bulk-toast').innerText()),
  };
}

test('thousands of chats are listed by day though few are drawn, and filters leave what was asked for', async () => {
  const chats = Array.from({ length: 2000 }, (_, i) => chat(`c${i}`, { updatedAt: i }));
  const extra = chat('Отчёт', { updatedAt: Date.now(), status: 'awaiting' });
  const pinned = chat('old', { pinned: true, folder: '/work/site' });
  const { page, rows, state } = await openAllChats([...chats, extra, pinned]);
  await expect
    .poll(() => page.locator('.chat-table-heading').allInnerTexts())
    .toEqual(['Pinned', 'Today', 'Earlier']);
  expect(await page.locator('.chat-table-row').count()).toBeLessThan(200);
  await page.getByRole('radio', { name: /^Need approval 1$/ }).click();
  await rows().toEqual(['Отчёт']);
  await page.getByRole('radio', { name: /^All/ }).click();
  await page.getByRole('searchbox').fill('отчет');
  await rows().toEqual(['Отчёт']);
  await page.getByRole('searchbox').fill('');
  await page.getByRole('combobox', { name: 'Project' }).click();
  await page.getByRole('option', { name: 'site' }).click();
  await rows().toEqual(['old']);
  await page.locator('.chat-table-cells').click();
  await expect.poll(async () => (await state()).activeChatId).toBe('old');
});

test('what many chats have gone through is taken back as it was for each', async () => {
  const { page, button, select, notice, state, calls } = await openAllChats(
    [chat('a', { pinned: true }), chat('b'), chat('far', { settings: onServer })],
    { chatProjects: { a: '/old' } },
  );
  for (const title of ['a', 'b', 'far']) await select(title);
  await button('Pin').click();
  await notice().toContain('Pinned: 3 chats');
  await button('Undo').click();
  await calls('agent.pin').toEqual([
    ['a', true],
    ['b', true],
    ['far', true],
    ['b', false],
    ['far', false],
  ]);

  for (const title of ['a', 'b', 'far']) await select(title);
  await button('Move to project').click();
  await page.getByRole('radio', { name: /^old/ }).click();
  await notice().toContain('Moved to “old”: 2 chats Skipped and still selected: 1.');
  expect((await state()).settings.chatProjects).toEqual({ a: '/old', b: '/old' });
  await button('Undo').click();
  await expect.poll(async () => (await state()).settings.chatProjects).toEqual({ a: '/old' });
});

test('many chats are deleted only when the user has said so, and those that failed stay selected', async () => {
  const { page, button, select, notice, calls } = await openAllChats([
    chat('a', { status: 'running' }),
    chat('b'),
    chat('far', { settings: onServer }),
  ]);
  for (const title of ['a', 'b', 'far']) await select(title);
  await page.keyboard.press('Delete');
  const question = page.getByRole('dialog');
  await expect
    .poll(() => question.locator('.bulk-warning').allInnerTexts())
    .toEqual([
      'At work now: 1 chat. The agent stops.',
      'On a server: 1 chat. Such chats are deleted in the web and on every computer, with no way back.',
    ]);
  await calls('agent.remove').toEqual([]);
  await page.evaluate(`{
    const { answers } = scripted;
    answers['agent.remove'] = id => (id === 'b' ? new Error('no') : undefined);
  }`);
  await button('Delete 3 chats').click();
  await notice().toContain('Deleted: 2 chats 1 failed and stay selected.');
  await button('Undo').click();
  await calls('agent.restore').toEqual([['a']]);
});
