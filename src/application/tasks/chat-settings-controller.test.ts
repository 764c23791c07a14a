import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { PLAN_AGENT } from '../../domain/agent/agents.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../domain/tasks/task-settings.ts';

const REFUSED = new Error('refused');
const ON_SERVER = { kind: 'remote', connectionId: 'server', directory: '/work' } as const;

/** With the chat "a" open. */
async function openChat(fields: Partial<TaskSettings> = {}) {
  const stored = chat('a', { settings: { ...DEFAULT_TASK_SETTINGS, modelId: 'old', ...fields } });
  const host = await startScriptedWindow({
    'agent.listChats': [stored, chat('b')],
    'agent.updateSettings': undefined,
    'agent.send': true,
  });
  const { store, chatSettings } = host.app;
  store.patch({ activeChatId: 'a' });
  return { ...host, stored, store, chatSettings, toast: () => store.get().ui.toast?.text };
}

test('a change shows at once, and older records of the chat do not take it back', async () => {
  const { chatSettings, stored, store, hold, tell } = await openChat();
  const answer = hold('agent.updateSettings');
  const changed = chatSettings.updateTaskSettings({ modelId: 'new' });
  expect(chatSettings.taskSettings().modelId).toBe('new');
  tell({ type: 'chat.updated', chat: { ...stored, title: 'renamed' } });
  expect(store.get().chats[0]).toMatchObject({ title: 'renamed', settings: { modelId: 'new' } });
  tell({ type: 'chats.reset', chats: [stored] });
  expect(chatSettings.taskSettings().modelId).toBe('new');

  answer();
  expect(await changed).toBe(true);
  tell({ type: 'chat.updated', chat: stored });
  expect(chatSettings.taskSettings().modelId).toBe('old');
});

test('a refused change is taken back, and shown by a toast or by the caller who asks for it', async () => {
  const { chatSettings, answers, toast } = await openChat();
  answers['agent.updateSettings'] = REFUSED;
  const own = chatSettings.updateTaskSettings({ modelId: 'new' }, 'a', { rejectOnError: true });
  await expect(own).rejects.toThrow('refused');
  expect(toast()).toBeUndefined();

  expect(await chatSettings.updateTaskSettings({ modelId: 'new' })).toBe(false);
  expect([chatSettings.taskSettings().modelId, toast()]).toEqual(['old', 'refused']);
});

test('a change that a newer one has overtaken fails without a trace', async () => {
  const { chatSettings, hold, toast, argumentsOf } = await openChat();
  const answerFirst = hold('agent.updateSettings');
  const first = chatSettings.updateTaskSettings({ modelId: 'first' });
  hold('agent.updateSettings');
  void chatSettings.updateTaskSettings({ modelId: 'second' });
  answerFirst(REFUSED);
  expect(await first).toBe(false);
  expect([chatSettings.taskSettings().modelId, toast()]).toEqual(['second', undefined]);
  expect(argumentsOf('agent.listChats')).toHaveLength(1);
});

test('a chat leaves its isolation only with a consent, which the change names', async () => {
  const { chatSettings, answers, argumentsOf } = await openChat({ isolation: 'process' });
  answers['sandbox.confirmHostAccess'] = false;
  expect(await chatSettings.updateTaskSettings({ isolation: 'none' })).toBe(false);
  expect(argumentsOf('agent.updateSettings')).toEqual([]);
  expect(chatSettings.taskSettings().isolation).toBe('process');

  answers['sandbox.confirmHostAccess'] = true;
  expect(await chatSettings.updateTaskSettings({ isolation: 'none' })).toBe(true);
  const selection = argumentsOf('agent.updateSettings')[0]?.[2];
  expect(argumentsOf('sandbox.confirmHostAccess').at(-1)).toEqual([`chat:a:${selection}`]);
});

test.each<[string, Partial<TaskSettings>, string | null]>([
  ['a chat that has none', { isolation: 'none' }, 'a'],
  ['a chat on a server', { isolation: 'process', executionTarget: ON_SERVER }, 'a'],
  ['the draft', { isolation: 'process' }, null],
])('no isolation for %s needs no consent', async (_, fields, chatId) => {
  const { chatSettings, argumentsOf } = await openChat(fields);
  expect(await chatSettings.updateTaskSettings({ isolation: 'none' }, chatId)).toBe(true);
  expect(argumentsOf('sandbox.confirmHostAccess')).toEqual([]);
});

test('plan mode is left by taking the agent out of the settings', async () => {
  const { chatSettings, argumentsOf, stored } = await openChat();
  await chatSettings.togglePlanMode();
  await chatSettings.togglePlanMode();
  expect(argumentsOf('agent.updateSettings')).toStrictEqual([
    ['a', { ...stored.settings, agent: PLAN_AGENT }],
    ['a', stored.settings],
  ]);
});

type Host = Awaited<ReturnType<typeof openChat>>;

test.each<[string, (host: Host) => unknown, readonly string[]]>([
  ['sent once plan mode is left', () => {}, ['Go']],
  ['not sent after a refusal', () => REFUSED, []],
  ['not sent when the user has left', ({ store }) => store.patch({ activeChatId: 'b' }), []],
  ['not sent after another change', ({ chatSettings }) => void chatSettings.togglePlanMode(), []],
])('the word to carry out a plan is %s', async (_, meanwhile, sent) => {
  const host = await openChat({ agent: PLAN_AGENT });
  const answer = host.hold('agent.updateSettings');
  const executed = host.chatSettings.executePlan('a', 'Go');
  answer(meanwhile(host));
  await executed;
  expect(host.argumentsOf('agent.send').map(([, text]) => text)).toEqual(sent);
});

test('what is told while the list is read again is newer than the list', async () => {
  const { chatSettings, store, hold, tell } = await openChat();
  const titles = () => store.get().chats.map(({ title }) => title);
  const answer = hold('agent.listChats');
  const reloaded = chatSettings.reloadChats();
  tell({ type: 'chat.updated', chat: chat('a', { title: 'renamed' }) });
  tell({ type: 'chat.removed', chatId: 'b' });
  answer([chat('a'), chat('b'), chat('c')]);
  await reloaded;
  expect(titles()).toEqual(['renamed', 'c']);

  const overtaken = chatSettings.reloadChats();
  tell({ type: 'chats.reset', chats: [chat('d')] });
  await overtaken;
  expect(titles()).toEqual(['d']);
});
