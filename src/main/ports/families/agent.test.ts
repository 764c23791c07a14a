import { expect, test } from 'vitest';
import { chat, question } from '../../../../test/support/records/chat-records.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { openCoreWindow } from '../../../../test/support/window/core-window.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { portErrorCode } from '../../../domain/ports/port-errors.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { Store } from '../../services/store/store.ts';

const ID = `chat_req_${'0a'.repeat(16)}`;
const GONE = { id: 'att_gone', name: 'gone.txt', kind: 'file', size: 1 };
const ON_SERVER: TaskSettings = {
  ...DEFAULT_TASK_SETTINGS,
  executionTarget: { kind: 'remote', connectionId: 'c', directory: '/srv' },
};

test('a window shows the chats of the profile, and reads and changes them', async () => {
  const { app, call } = await openedProfile([chat('kept', { title: 'Old' })]);
  const shown = () => app.store.get();
  expect(shown()).toMatchObject({ chats: [{ id: 'kept' }], ui: { toast: null } });
  expect(await call('agent.messages', ['kept'])).toEqual([question('m', 'Hello')]);
  expect(await call('agent.messages', ['kept', 2])).toEqual([question('m', 'Hello')]);
  expect(await call('agent.search', ['hell'])).toMatchObject([{ chatId: 'kept' }]);
  await call('agent.rename', ['kept', 'New']);
  expect(shown().chats).toMatchObject([{ title: 'New' }]);
  await call('agent.purge', ['kept']);
  expect(shown().chats).toEqual([]);
});

test('a task without isolation needs the confirmation of the user once', async () => {
  const { call } = await openedProfile();
  const create = () => call('agent.createChat', [DEFAULT_TASK_SETTINGS, ID]);
  await expect(create()).rejects.toThrow('needs the user to confirm it');
  await call('sandbox.confirmHostAccess', [`create:${ID}`]);
  expect(await create()).toMatchObject({ id: ID });
  expect(await create()).toMatchObject({ id: ID });
  await expect(call('agent.createChat', [DEFAULT_TASK_SETTINGS])).rejects.toThrow('to confirm it');
});

test.each<[method: string, refusal: string, args: readonly unknown[]]>([
  ['agent.messages', 'unknown-chat', ['gone']],
  ['agent.send', 'unknown-chat', ['gone', 'Hello', []]],
  ['agent.send', 'invalid call: empty message', ['kept', ' ', [GONE]]],
  ['agent.stop', 'unknown-chat', ['gone']],
  ['agent.enqueue', 'unknown-chat', ['deleted', 'Hello', []]],
  ['agent.stop', 'unknown-remote-session', ['server']],
  ['agent.createChat', 'unknown-remote-connection', [ON_SERVER]],
  ['agent.startChat', 'unregistered-attachment', [DEFAULT_TASK_SETTINGS, 'Hi', [GONE], ID]],
  ['agent.removeQueued', 'queue-message-no-longer-waiting', ['kept', 'q']],
  ['agent.undoQueuedRemoval', 'queue-removal-expired', ['archived', 'q', 'r']],
  ['agent.startProposal', 'task-proposal-not-found', ['kept', 'part']],
  ['agent.updateSettings', 'unknown-chat', ['gone', DEFAULT_TASK_SETTINGS]],
  ['agent.taskChanges', 'invalid call: chatId is not a folder id', ['chat.1']],
])('%s fails with "%s" and changes nothing', async (method, refusal, args) => {
  const { call } = await openedProfile([
    chat('kept'),
    chat('archived', { archivedAt: 1 }),
    chat('deleted', { deletedAt: 1 }),
    chat('server', { settings: ON_SERVER }),
  ]);
  await call('sandbox.confirmHostAccess', []);
  const before = await call('agent.listChats', []);
  const outcome = await call(method, args).catch(error => portErrorCode(error) ?? error.message);
  expect(outcome).toBe(refusal);
  expect(await call('agent.listChats', [])).toEqual(before);
});

/** A window on a profile with these chats; each holds one message. */
async function openedProfile(chats: readonly ChatRecord[] = []) {
  const folder = temporaryFolder();
  const store = new Store(folder);
  for (const record of chats) {
    store.putChat(record, null);
    store.putMessage(record.id, question('m', 'Hello'));
  }
  store.close();
  return openCoreWindow({ path: () => folder });
}
