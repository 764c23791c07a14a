import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import {
  CREDITS,
  openScriptedWindow,
  SIGNED_IN,
} from '../../../test/support/window/scripted-window.ts';
import type { AuthState } from '../../domain/account/auth-state.ts';
import type { RouterModel } from '../../domain/account/router-records.ts';
import { initialAppState } from './app-state.ts';

test('what is told while the first lists are read is newer than they are', async () => {
  const chats = Promise.withResolvers<unknown>();
  const models = Promise.withResolvers<unknown>();
  const { app, events, tell, argumentsOf } = await openScriptedWindow({
    'agent.listChats': chats.promise,
    'agent.queues': { gone: { items: [], paused: 'stopped' } },
    'catalog.list': models.promise,
  });
  const started = app.start();
  await expect.poll(() => argumentsOf('agent.listChats')).toHaveLength(1);
  tell({ type: 'chat.removed', chatId: 'gone' });
  tell({ type: 'chat.updated', chat: chat('renamed', { title: 'new' }) });
  tell({ type: 'chat.updated', chat: chat('created') });
  events.emit({ port: 'catalog', models: [{ id: 'told' }] });
  models.resolve([{ id: 'read' }]);
  chats.resolve([chat('gone'), chat('renamed', { title: 'old' }), chat('other')]);
  await started;
  const state = app.store.get();
  expect(state.chats.map(({ title }) => title)).toEqual(['new', 'other', 'created']);
  expect(state).toMatchObject({ chatsRead: true, queues: {}, models: [{ id: 'told' }] });
});

test('settings changed while the window starts stay, and only they are saved', async () => {
  const stored = Promise.withResolvers<unknown>();
  const { app, argumentsOf } = await openScriptedWindow({ 'settings.load': stored.promise });
  const started = app.start();
  app.settings.patchSettings({ sidebarWidth: 300 });
  stored.resolve({ sidebarWidth: 250, language: 'en' });
  await started;
  expect(app.store.get().settings).toMatchObject({ sidebarWidth: 300, language: 'en' });
  await app.settings.flushSettings({ throwOnError: true });
  expect(argumentsOf('settings.save')).toEqual([
    [
      expect.objectContaining({ sidebarWidth: 300, language: 'en' }),
      expect.objectContaining({ sidebarWidth: 250, language: 'en' }),
    ],
  ]);
});

test('a new task follows the stored default, unless the user has begun to set it up', async () => {
  const defaultTask = { ...initialAppState('linux').draftSettings, modelId: 'stored' };
  const untouched = await openScriptedWindow({ 'settings.load': { defaultTask } });
  await untouched.app.start();
  expect(untouched.app.store.get().draftSettings).toEqual({ ...defaultTask, projectId: null });

  const { app } = await openScriptedWindow({ 'settings.load': { defaultTask } });
  const started = app.start();
  app.store.patch(({ draftSettings }) => ({
    draftSettings: { ...draftSettings, modelId: 'mine' },
  }));
  await started;
  expect(app.store.get().draftSettings.modelId).toBe('mine');
});

test.each(['catalog.list', 'agent.listChats'])(
  'shows that %s failed, and keeps what it knew',
  async method => {
    const known = { models: [{ id: 'known' } as RouterModel], chats: [chat('known')] };
    const { app } = await openScriptedWindow({
      'catalog.list': known.models,
      'agent.listChats': known.chats,
      [method]: new Error('offline'),
    });
    app.store.patch(known);
    await app.start();
    expect(app.store.get()).toMatchObject({
      ...known,
      chatsRead: method !== 'agent.listChats',
    });
    expect(app.store.get().ui.toast?.text).toBe('offline');
  },
);

test('who signs out has no balance any more', async () => {
  const { app, events } = await openScriptedWindow({});
  await app.start();
  expect(app.store.get()).toMatchObject({ auth: SIGNED_IN, balance: CREDITS });
  const auth: AuthState = { kind: 'signed-out', routerUrl: '' };
  events.emit({ port: 'auth', state: auth });
  expect(app.store.get()).toMatchObject({ auth, balance: null });
});

test('a window that is closed while it starts changes and saves nothing more', async () => {
  const stored = Promise.withResolvers<unknown>();
  const { app, tell, argumentsOf } = await openScriptedWindow({ 'settings.load': stored.promise });
  const started = app.start();
  app.settings.patchSettings({ theme: 'dark' });
  const last = app.store.get();
  app.dispose();
  stored.resolve({ theme: 'light' });
  tell({ type: 'chat.updated', chat: chat('late') });
  await started;
  expect(app.store.get()).toBe(last);
  expect(argumentsOf('catalog.list')).toEqual([]);
});
