import { expect, test } from 'vitest';
import { answer, chat, question } from '../../../test/support/records/chat-records.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';

const PREVIEW = { recorded: true, files: [], unrecorded: [] };

async function openChat() {
  const window = await startScriptedWindow({
    'agent.listChats': [chat('c', { revertedFrom: null })],
    'agent.messages': [question('q', 'Sort them'), answer('a', 'Done')],
    'agent.revertPreview': PREVIEW,
    'agent.revert': [],
    'agent.unrevert': [],
  });
  await window.app.chats.loadMessages('c');
  const { app, tell } = window;
  const show = (revertedFrom: string | null) =>
    tell({ type: 'chat.updated', chat: chat('c', { revertedFrom }) });
  return { ...window, show, words: () => app.drafts.get('c').text, ui: () => app.store.get().ui };
}

test('the words of an undone request come back to the composer, and go again with it', async () => {
  const { app, show, words } = await openChat();
  await app.chats.askUndo('c', 'q');
  await app.chats.confirmUndo();
  expect(words()).toBe('Sort them');
  show('q');
  await app.chats.redo('c');
  expect(words()).toBe('');

  app.drafts.set('c', { text: 'Mine' });
  await app.chats.askUndo('c', 'q');
  await app.chats.confirmUndo();
  await app.chats.redo('c');
  expect(words()).toBe('Mine');
});

test('a dialog that was closed stays closed, and what an undo has left is told', async () => {
  const { app, answers, hold, ui, words } = await openChat();
  const answerPreview = hold('agent.revertPreview');
  const asked = app.chats.askUndo('c', 'q');
  app.chats.cancelUndo();
  answerPreview(PREVIEW);
  await asked;
  expect(ui().undo).toBeNull();

  answers['agent.revertPreview'] = new Error('unknown message');
  await app.chats.askUndo('c', 'q');
  expect([ui().undo, ui().toast?.text]).toEqual([null, 'unknown message']);

  answers['agent.revertPreview'] = PREVIEW;
  const finish = hold('agent.revert');
  await app.chats.askUndo('c', 'q');
  const undone = app.chats.confirmUndo();
  expect(ui()).toMatchObject({ undo: null, undoing: 'q' });
  finish(['/work/a.md', '/work/b.md']);
  await undone;
  expect(ui().undoing).toBeNull();
  expect(ui().toast).toMatchObject({ key: 'undo.left', params: { files: 'a.md, b.md' } });
  expect(words()).toBe('Sort them');
});
