import { expect, test } from 'vitest';
import { chat } from '../../../test/support/chat-records.ts';
import type { AgentEvent } from '../../domain/agent-events.ts';
import type { AuthState } from '../../domain/auth-state.ts';
import { VerdalError } from '../../domain/port-errors.ts';
import type { RouterModel } from '../../domain/router-records.ts';
import { Emitter } from '../../shared/emitter.ts';
import type { PortEvent } from '../../shared/ipc.ts';
import { buildPortsApi } from '../../shared/ports-api.ts';
import { desktopCapabilities } from '../ports/capabilities.ts';
import { createPorts } from '../ports/create-ports.ts';
import { AppCore } from './app-core.ts';
import { initialAppState } from './app-state.ts';

type Answers = Readonly<Record<string, unknown>>;

const SIGNED_IN: AuthState = {
  kind: 'signed-in',
  routerUrl: 'https://router.test',
  user: { name: 'Ada', email: 'ada@example.test' },
  keyLabel: 'this computer',
};
const CREDITS = { balance: 5, held: 0, available: 5 };
const BASICS: Answers = {
  'auth.state': SIGNED_IN,
  'balance.snapshot': { balance: CREDITS, router: { kind: 'online' }, fetchedAt: 1 },
  'balance.refresh': { balance: CREDITS, router: { kind: 'online' }, fetchedAt: 1 },
  'sandbox.state': { kind: 'idle' },
  'settings.load': {},
  'settings.save': undefined,
  'catalog.list': [],
  'agent.listChats': [],
};

/** A main process that answers as given; whatever else it is asked, it doesn't know. */
async function openWindow(answers: Answers) {
  const events = new Emitter<PortEvent>();
  const calls: (readonly [string, readonly unknown[]])[] = [];
  const known = { ...BASICS, ...answers };
  const raw = buildPortsApi(
    async (method, args) => {
      calls.push([method, args]);
      if (!(method in known)) throw new VerdalError('unknown-port-method');
      const answer = await known[method];
      if (answer instanceof Error) throw answer;
      return answer;
    },
    { attachFiles: async () => [], onEvent: listener => events.subscribe(listener) },
  );
  const core = new AppCore(
    await createPorts(raw),
    { openExternal: async () => true },
    {
      capabilities: desktopCapabilities('linux'),
      version: '1',
      initialState: initialAppState('linux'),
    },
  );
  const tell = (event: AgentEvent) => events.emit({ port: 'agent', event });
  const argumentsOf = (name: string) => calls.filter(([method]) => method === name).map(c => c[1]);
  return { core, events, tell, argumentsOf };
}

test('what is told while the first lists are read is newer than they are', async () => {
  const chats = Promise.withResolvers<unknown>();
  const models = Promise.withResolvers<unknown>();
  const { core, events, tell, argumentsOf } = await openWindow({
    'agent.listChats': chats.promise,
    'agent.queues': { gone: { items: [], paused: 'stopped' } },
    'catalog.list': models.promise,
  });
  const started = core.start();
  await expect.poll(() => argumentsOf('agent.listChats')).toHaveLength(1);
  tell({ type: 'chat.removed', chatId: 'gone' });
  tell({ type: 'chat.updated', chat: chat('renamed', { title: 'new' }) });
  tell({ type: 'chat.updated', chat: chat('created') });
  events.emit({ port: 'catalog', models: [{ id: 'told' }] });
  models.resolve([{ id: 'read' }]);
  chats.resolve([chat('gone'), chat('renamed', { title: 'old' }), chat('other')]);
  await started;
  const state = core.store.get();
  expect(state.chats.map(({ title }) => title)).toEqual(['new', 'other', 'created']);
  expect(state).toMatchObject({ chatsRead: true, queues: {}, models: [{ id: 'told' }] });
});

test('settings changed while the window starts stay, and only they are saved', async () => {
  const stored = Promise.withResolvers<unknown>();
  const { core, argumentsOf } = await openWindow({ 'settings.load': stored.promise });
  const started = core.start();
  core.settings.patchSettings({ sidebarWidth: 300 });
  stored.resolve({ sidebarWidth: 250, language: 'en' });
  await started;
  expect(core.store.get().settings).toMatchObject({ sidebarWidth: 300, language: 'en' });
  await core.settings.flushSettings({ throwOnError: true });
  expect(argumentsOf('settings.save')).toEqual([
    [
      expect.objectContaining({ sidebarWidth: 300, language: 'en' }),
      expect.objectContaining({ sidebarWidth: 250, language: 'en' }),
    ],
  ]);
});

test('a new task follows the stored default, unless the user has begun to set it up', async () => {
  const defaultTask = { ...initialAppState('linux').draftSettings, modelId: 'stored' };
  const untouched = await openWindow({ 'settings.load': { defaultTask } });
  await untouched.core.start();
  expect(untouched.core.store.get().draftSettings).toEqual({ ...defaultTask, projectId: null });

  const { core } = await openWindow({ 'settings.load': { defaultTask } });
  const started = core.start();
  core.store.patch(({ draftSettings }) => ({
    draftSettings: { ...draftSettings, modelId: 'mine' },
  }));
  await started;
  expect(core.store.get().draftSettings.modelId).toBe('mine');
});

test.each(['catalog.list', 'agent.listChats'])(
  'shows that %s failed, and keeps what it knew',
  async method => {
    const known = { models: [{ id: 'known' } as RouterModel], chats: [chat('known')] };
    const { core } = await openWindow({
      'catalog.list': known.models,
      'agent.listChats': known.chats,
      [method]: new Error('offline'),
    });
    core.store.patch(known);
    await core.start();
    expect(core.store.get()).toMatchObject({
      ...known,
      chatsRead: method !== 'agent.listChats',
    });
    expect(core.store.get().ui.toast?.text).toBe('offline');
  },
);

test('who signs out has no balance any more', async () => {
  const { core, events } = await openWindow({});
  await core.start();
  expect(core.store.get()).toMatchObject({ auth: SIGNED_IN, balance: CREDITS });
  const auth: AuthState = { kind: 'signed-out', routerUrl: '' };
  events.emit({ port: 'auth', state: auth });
  expect(core.store.get()).toMatchObject({ auth, balance: null });
});

test('a window that is closed while it starts changes and saves nothing more', async () => {
  const stored = Promise.withResolvers<unknown>();
  const { core, tell, argumentsOf } = await openWindow({ 'settings.load': stored.promise });
  const started = core.start();
  core.settings.patchSettings({ theme: 'dark' });
  const last = core.store.get();
  core.dispose();
  stored.resolve({ theme: 'light' });
  tell({ type: 'chat.updated', chat: chat('late') });
  await started;
  expect(core.store.get()).toBe(last);
  expect(argumentsOf('catalog.list')).toEqual([]);
});
