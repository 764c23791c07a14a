import { expect, test } from 'vitest';
import { answer, chat, question } from '../../../test/support/records/chat-records.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { MessageRecord, SubagentRecord } from '../../domain/chats/chat-records.ts';

const FILE = { id: 'file', name: 'a.txt', kind: 'file', size: 1 } as const;

async function openChat(history: readonly MessageRecord[] = []) {
  const window = await startScriptedWindow({
    'agent.listChats': [chat('c')],
    'agent.messages': history,
  });
  const { app, tell } = window;
  await app.history.load('c');
  const feed = () => app.store.get().messages.c ?? [];
  return {
    ...window,
    history: app.history,
    feed,
    ids: () => feed().map(({ id }) => id),
    stream: (message: MessageRecord) => tell({ type: 'message.updated', chatId: 'c', message }),
  };
}

function subagent(id: string, status: SubagentRecord['status']): SubagentRecord {
  return { id, title: id, agent: '', status, startedAt: 0, endedAt: null, messages: [] };
}

test('the same words sent again each wait for a record of their own', async () => {
  const { history, ids, stream, tell } = await openChat([question('old', 'yes')]);
  history.showSent('c', question('sent1', 'yes'));
  history.showSent('c', question('sent2', 'yes'));
  stream(question('old', 'yes'));
  stream(question('first', ''));
  expect(ids()).toEqual(['old', 'sent1', 'sent2']);
  stream(question('first', 'yes'));
  stream(question('first', 'yes'));
  expect(ids()).toEqual(['old', 'first', 'sent2']);
  const messages = [question('old', 'yes'), question('first', 'yes'), answer('a', '')];
  tell({ type: 'messages.reset', chatId: 'c', messages });
  expect(ids()).toEqual(['old', 'first', 'a', 'sent2']);
  tell({ type: 'messages.reset', chatId: 'c', messages: [...messages, question('second', 'yes')] });
  expect(history.dropSent('c', 'sent2')).toBe(false);
  expect(ids()).toEqual(['old', 'first', 'a', 'second']);
});

test.each([
  ['fewer files', { attachments: [] }, ['record']],
  ['more files', { attachments: [FILE, FILE] }, ['sent', 'record']],
  ['other words', { text: 'look ' }, ['sent', 'record']],
  ['the mark of a compaction', { compaction: 'auto' }, ['sent', 'record']],
] as const)('a record with %s', async (_, fields, expected) => {
  const { history, ids, stream } = await openChat();
  history.showSent('c', { ...question('sent', 'look'), attachments: [FILE] });
  stream({ ...question('record', 'look'), attachments: [FILE], ...fields });
  expect(ids()).toEqual(expected);
});

test('what is streamed during a read is newer than it, and the feed stands meanwhile', async () => {
  const { app, history, feed, stream, tell, hold, answers, argumentsOf } = await openChat([
    answer('a', 'H'),
  ]);
  answers['agent.subagents'] = [subagent('s', 'running')];
  const answerRead = hold('agent.messages');
  const loads = [history.load('c', { again: true }), history.load('c', { again: true })];
  expect(feed()).toEqual([answer('a', 'H')]);
  stream(answer('a', 'Hello'));
  stream(question('next', 'more'));
  tell({ type: 'subagent.updated', chatId: 'c', subagent: subagent('s', 'done') });
  answerRead([question('q', 'hi'), answer('a', 'He')]);
  await Promise.all(loads);
  expect(feed()).toEqual([question('q', 'hi'), answer('a', 'Hello'), question('next', 'more')]);
  expect(argumentsOf('agent.messages')).toHaveLength(2);
  await new Promise(setImmediate);
  expect(app.store.get().subagents.c).toEqual([subagent('s', 'done')]);
});

test.each([
  [{ type: 'messages.reset', chatId: 'c', messages: [answer('new', '')] }, [answer('new', '')]],
  [{ type: 'chat.removed', chatId: 'c' }, undefined],
] as const)('a read that is overtaken changes nothing: %#', async (event, feed) => {
  const { app, history, tell, hold } = await openChat([answer('old', '')]);
  const answerRead = hold('agent.messages');
  const load = history.load('c', { again: true });
  tell(event);
  answerRead([answer('stale', '')]);
  await load;
  expect(app.store.get().messages.c).toEqual(feed);
});

test('a failed read leaves the feed, says why, and is made again', async () => {
  const { app, history, ids, answers, argumentsOf } = await openChat([answer('a', '')]);
  await history.load('c');
  expect(argumentsOf('agent.messages')).toHaveLength(1);
  answers['agent.messages'] = new Error('disk');
  await history.load('c', { again: true });
  expect([ids(), app.store.get().messageErrors]).toEqual([['a'], { c: 'disk' }]);
  answers['agent.messages'] = [answer('b', '')];
  answers['agent.subagents'] = 'nonsense';
  await history.load('c');
  expect([ids(), app.store.get().messageErrors]).toEqual([['b'], {}]);
  await expect.poll(() => app.store.get().subagentErrors.c).toBe('invalid-activity-response');
});

test('a streamed answer leaves every other record, and the list of chats, as they are', async () => {
  const { app, feed, stream, hold } = await openChat([question('q', 'hi'), answer('a', '')]);
  hold('agent.send');
  void app.chats.sendTo('c', 'more');
  const [before, { chats }] = [feed(), app.store.get()];
  stream({ ...answer('b', 'x'), status: 'running' });
  expect(app.store.get().chats).toBe(chats);
  expect(feed().filter(message => !before.includes(message))).toHaveLength(1);
});
