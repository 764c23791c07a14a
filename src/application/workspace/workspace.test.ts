import { expect, test } from 'vitest';
import { answer, chat, question } from '../../../test/support/records/chat-records.ts';
import { openScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { AssistantMessage } from '../../domain/chats/chat-records.ts';
import type { ShowPart } from '../../domain/chats/message-parts.ts';

async function openWindow() {
  const window = await openScriptedWindow({ 'agent.listChats': [chat('a'), chat('b')] });
  await window.app.start();
  const { app } = window;
  const panel = () => {
    const { workspaceOpen, workspaceTab } = app.store.get().ui;
    return workspaceOpen ? workspaceTab : null;
  };
  return { ...window, panel };
}

function showing(id: string, fields: Partial<ShowPart> = {}): AssistantMessage {
  const part = { type: 'show', id, pane: 'changes', path: null, line: null, server: null } as const;
  return { ...answer('m', ''), status: 'running', parts: [{ ...part, ...fields }] };
}

test('a pane is opened, changed for another and closed by its button', async () => {
  const { app, panel } = await openWindow();
  const shown = [undefined, 'changes', 'changes', undefined, undefined].map(tab => {
    app.workspace.toggleWorkspace(tab as 'changes' | undefined);
    return panel();
  });
  expect(shown).toEqual(['files', 'changes', null, 'changes', null]);
});

test('every chat finds its panel as it was left, and a new task keeps it when it becomes a chat', async () => {
  const { app, tell, panel } = await openWindow();
  app.chats.selectChat('a');
  app.workspace.openWorkspaceTab('files');
  app.chats.selectChat('b');
  expect(panel()).toBeNull();
  app.chats.selectChat('a');
  expect(panel()).toBe('files');
  app.workspace.openWorkspaceFile('/b.txt', 'b');
  expect([panel(), app.store.get().ui.fileRequest?.path]).toEqual(['files', '/b.txt']);
  app.chats.newChat();
  expect(panel()).toBeNull();
  app.workspace.openWorkspaceTab('changes');
  app.openFiles.openFileTab('', '/notes.txt');
  app.store.patch(({ chats }) => ({ chats: [...chats, chat('c')], activeChatId: 'c' }));
  expect(panel()).toBe('changes');
  expect(app.store.get().ui.openFiles).toEqual({
    c: { tabs: ['/notes.txt'], active: '/notes.txt' },
  });
  tell({ type: 'chat.removed', chatId: 'c' });
  expect(app.store.get().activeChatId).toBeNull();
});

test('an agent brings a pane forward once, and only in front of whoever looks on', async () => {
  const { app, tell, events, panel } = await openWindow();
  const update = (chatId: string, message: AssistantMessage) => {
    app.workspace.closeWorkspace();
    tell({ type: 'message.updated', chatId, message });
    return panel();
  };
  app.chats.selectChat('a');
  await expect.poll(() => app.store.get().messages.a).toEqual([]);
  expect(update('a', showing('s1'))).toBe('changes');
  expect(update('a', showing('s1'))).toBeNull();
  expect(update('a', { ...showing('s2'), status: 'done' })).toBeNull();
  expect(update('a', showing('s3', { pane: 'files', path: '/a.txt' }))).toBe('files');
  expect(app.store.get().ui.fileRequest).toMatchObject({ path: '/a.txt', chatId: 'a' });
  expect(update('b', showing('s4'))).toBeNull();
  expect(update('a', showing('s5', { pane: 'browser' }))).toBe('browser');
  app.patchUi({ view: 'decisions' });
  expect(update('a', showing('s6'))).toBeNull();
  events.emit({ port: 'terminal', event: { type: 'opened', id: 't', chatId: 'a' } });
  expect([panel(), app.store.get().ui.view]).toEqual(['terminal', 'decisions']);
});

test('a server that an agent names is shown by its address, unless the user has gone on', async () => {
  const { app, tell, hold, panel } = await openWindow();
  app.chats.selectChat('a');
  await expect.poll(() => app.store.get().messages.a).toEqual([]);
  const show = (id: string, server: string) =>
    tell({
      type: 'message.updated',
      chatId: 'a',
      message: showing(id, { pane: 'browser', server }),
    });
  const servers = [{ name: 'site', url: 'http://localhost:5173' }];
  const first = hold('servers.list');
  show('s1', 'site');
  app.workspace.openWorkspaceTab('files');
  first(servers);
  await app.ports.servers.list('a');
  expect(panel()).toBe('files');

  show('s2', 'site');
  await expect.poll(panel).toBe('browser');
  expect(app.store.get().ui.browserRequest).toMatchObject({ url: servers[0]?.url, chatId: 'a' });

  app.workspace.showPart('a', { pane: 'browser', path: null, server: 'ended' });
  await expect.poll(() => app.store.get().ui.toast?.params).toEqual({ name: 'ended' });
});

test('what an agent showed before the window saw the chat is past', async () => {
  const { app, answers, tell, panel } = await openWindow();
  answers['agent.messages'] = [question('q', 'hi'), showing('old')];
  app.chats.selectChat('a');
  await expect.poll(() => app.store.get().messages.a).toHaveLength(2);
  tell({ type: 'message.updated', chatId: 'a', message: showing('old') });
  expect(panel()).toBeNull();
});
