import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { type Answers, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';

const LOST = new VerdalError('host-call-outcome-unknown');
const settled = () => new Promise(setImmediate);

async function openWindow(answers: Answers = {}) {
  const window = await startScriptedWindow({ 'agent.listChats': [chat('c')], ...answers });
  const { store, chats } = window.app;
  return { ...window, chats, state: store.get, newest: () => store.get().chats.at(-1) };
}

test.each([
  ['archiveChat', 'agent.archive'],
  ['removeChat', 'agent.remove'],
  ['purgeChat', 'agent.purge'],
] as const)('%s leaves the chat; refused, it is back but not opened', async (operation, method) => {
  const { chats, state } = await openWindow({ [method]: new Error('no') });
  chats.selectChat('c');
  const changing = chats[operation]('c');
  expect(state().chats).not.toEqual([chat('c')]);
  await changing;
  expect(state()).toMatchObject({ activeChatId: null, ui: { toast: { text: 'no' } } });
  expect(state().chats).toEqual([chat('c')]);
});

test.each([
  ['  New  ', undefined, 'New'],
  ['New', LOST, 'New'],
  ['New', new Error('no'), 'c'],
  ['  ', undefined, 'c'],
])('renames to "%s", answered with %s', async (words, answer, title) => {
  const { chats, newest } = await openWindow({ 'agent.rename': answer });
  await chats.renameChat('c', words);
  expect(newest()?.title).toBe(title);
});

test('a change waits for the start of its chat, and is made also if that is in doubt', async () => {
  const { chats, newest, hold, argumentsOf } = await openWindow({ 'agent.pin': undefined });
  const answerStart = hold('agent.startChat');
  void chats.send('hi');
  const pinning = chats.pinChat(newest()?.id ?? '', true);
  await settled();
  expect([newest()?.pinned, argumentsOf('agent.pin')]).toEqual([true, []]);
  answerStart(LOST);
  await pinning;
  expect(argumentsOf('agent.pin')).toHaveLength(1);
});

test.each([
  ['never heard of', { 'sandbox.confirmHostAccess': false }],
  ['never made', { 'agent.startChat': new Error('no') }],
  ['never got', { 'agent.startChat': LOST }],
])('a chat that the host %s can be removed, restored and purged', async (_, answers) => {
  const { app, chats, state, newest, tell } = await openWindow({
    ...answers,
    'agent.remove': new VerdalError('unknown-chat'),
  });
  await chats.send('hi');
  const id = newest()?.id ?? '';
  await chats.removeChat(id);
  tell({ type: 'chats.reset', chats: [] });
  expect(newest()?.deletedAt).toBeTypeOf('number');
  await chats.restoreChat(id);
  expect([newest()?.deletedAt, app.drafts.get(id).text]).toEqual([null, 'hi']);
  await chats.purgeChat(id);
  expect(state().chats).toEqual([]);
});

test('what the user changes in a chat that the host never made holds once it is made', async () => {
  const { app, chats, state, newest, answers, hold, tell, argumentsOf } = await openWindow({
    'agent.startChat': new Error('no'),
  });
  const sending = chats.send('hi');
  const id = newest()?.id ?? '';
  await Promise.all([sending, chats.renameChat(id, 'Draft')]);
  app.toasts.clear(state().ui.toast?.id);
  await chats.renameChat(id, 'Mine');
  await chats.pinChat(id, true);
  await chats.archiveChat(id);
  await chats.archiveChat(id, false);
  expect(await app.chatSettings.updateTaskSettings({ modelId: 'other' }, id)).toBe(true);
  const mine = { title: 'Mine', pinned: true };
  expect([newest(), state().ui.toast]).toMatchObject([mine, null]);

  Object.assign(answers, { 'agent.rename': undefined, 'agent.pin': undefined });
  const answerStart = hold('agent.startChat');
  void chats.sendTo(id, 'hi');
  await settled();
  tell({ type: 'chat.updated', chat: chat(id) });
  expect(newest()).toMatchObject(mine);
  answerStart(chat(id));
  await settled();
  expect(argumentsOf('agent.startChat').at(-1)?.[0]).toMatchObject({ modelId: 'other' });
  expect([argumentsOf('agent.rename'), argumentsOf('agent.pin')]).toEqual([
    [[id, 'Mine']],
    [[id, true]],
  ]);
  expect([newest(), state().ui.toast]).toMatchObject([mine, null]);
});

test('a slow stop neither hides the next turn nor stands in for its stop', async () => {
  const { chats, newest, hold, tell, argumentsOf } = await openWindow({ 'agent.send': true });
  const answerStop = hold('agent.stop');
  chats.selectChat('c');
  const stops = [chats.stop(), chats.stop()];
  await chats.send('again');
  stops.push(chats.stop());
  tell({ type: 'chat.updated', chat: chat('c', { status: 'running' }) });
  answerStop();
  await Promise.all(stops);
  expect([argumentsOf('agent.stop').length, newest()?.status]).toEqual([2, 'running']);
});

test('purges eight deleted chats at a time', async () => {
  const deleted = Array.from({ length: 20 }, (_, index) => chat(`${index}`, { deletedAt: 1 }));
  const { chats, state, hold, argumentsOf } = await openWindow({
    'agent.listChats': [chat('kept', { archivedAt: 1 }), ...deleted],
  });
  const answer = hold('agent.purge');
  const purging = chats.purgeDeleted();
  await settled();
  expect(argumentsOf('agent.purge')).toHaveLength(8);
  answer();
  await purging;
  expect(state().chats.map(({ id }) => id)).toEqual(['kept']);
});

test('opens a fork, unless the user has gone elsewhere meanwhile', async () => {
  const { chats, state } = await openWindow({ 'agent.fork': chat('fork') });
  await chats.forkChat('c');
  expect(state().activeChatId).toBe('fork');
  const forking = chats.forkChat('c');
  chats.selectChat('c');
  expect([await forking, state().activeChatId]).toEqual([true, 'c']);
});

test('a notification and the way back both open their chat and read it', async () => {
  const { app, chats, state, events, argumentsOf } = await openWindow();
  events.emit({ port: 'notify', chatId: 'c' });
  await settled();
  chats.newChat();
  app.navigation.goBack();
  expect([state().activeChatId, argumentsOf('agent.messages')]).toEqual([
    'c',
    [['c', expect.any(Number)], ['c']],
  ]);
});

const WORK = { path: '/work', mode: 'rw' } as const;
test.each([
  [undefined, { projectId: null, folders: [] }],
  ['project_1', { projectId: 'project_1', projectPath: '/work', folders: [WORK] }],
  ['/used', { projectPath: '/used', folders: [{ path: '/used', mode: 'rw' }] }],
  ['/unknown', { projectPath: '/unknown', folders: [{ path: '/unknown', mode: 'ro' }] }],
])('a new task in the project %s', async (key, expected) => {
  const settings = { ...DEFAULT_TASK_SETTINGS, folders: [{ path: '/used', mode: 'rw' } as const] };
  const { chats, state } = await openWindow({
    'agent.listChats': [chat('c', { folder: '/used', settings })],
    'settings.load': { projects: [{ id: 'project_1', name: 'Work', ...WORK, folders: [WORK] }] },
  });
  chats.newChat('project_1');
  chats.newChat(key);
  const { projectId, projectPath, folders } = state().draftSettings;
  expect({ projectId, projectPath, folders }).toEqual(expected);
});
