import { expect, test } from 'vitest';
import { openComponentPage } from '../../../test/support/window/component-page.ts';

const outcome = { requestId: 'r', deviceId: 'desk', chatId: 'own', method: 'chat.create' };
const listed = { status: 'idle', waiting: 0, project: 'Reports' };
const chats = [
  { ...listed, id: 'served', title: 'On a server', updatedAt: 9, server: 'Staging' },
  { ...listed, id: 'own', title: 'Latest here', updatedAt: 8 },
  { ...listed, id: 'old', title: 'Older', updatedAt: 7 },
  { ...listed, id: 'other', title: 'Elsewhere', updatedAt: 9, project: 'Other' },
];

test('a task begins like the latest that runs on the computer itself, and its words stay if it fails', async () => {
  await using opened = await openComponentPage(
    new URL('../chat/peer-chat-page.fixture.tsx', import.meta.url),
  );
  const { page } = opened;
  await page.waitForFunction('window.show');
  await page.evaluate(`show(${JSON.stringify({ messages: [], view: { chats } })})`);
  await page.evaluate("host.app.patchUi({ view: 'project', projectPath: 'peer:desk:Reports' })");
  await page.getByText('Project on Work desk').waitFor();
  expect(await page.getByRole('listitem').allInnerTexts()).toMatchObject([
    expect.stringContaining('On a server'),
    expect.stringContaining('Latest here'),
    expect.stringContaining('Older'),
  ]);

  const answer = (value: unknown) =>
    page.evaluate(`host.answers['remoteControl.createChat'] = ${JSON.stringify(value)}`);
  const field = page.getByRole('textbox', { name: 'New task on Work desk' });
  await answer({ ...outcome, state: 'rejected', error: 'forbidden' });
  await field.fill('Sum it up');
  await field.press('Control+Enter');
  await expect
    .poll(() => page.evaluate("host.argumentsOf('remoteControl.createChat')"))
    .toEqual([['desk', 'own', 'Sum it up']]);
  await expect.poll(() => field.isEnabled()).toBe(true);
  expect(await field.inputValue()).toBe('Sum it up');

  await answer({ ...outcome, state: 'done', createdChatId: 'new' });
  await field.press('Control+Enter');
  await page.getByRole('textbox', { name: 'Message the agent on Work desk' }).waitFor();
  expect(await page.evaluate('host.app.store.get().peers.active.chatId')).toBe('new');
});
