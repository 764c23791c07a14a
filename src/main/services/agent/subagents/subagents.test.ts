import { expect, test } from 'vitest';
import {
  answered,
  CHAT,
  followedChat,
  type HistoryEntry,
  SESSION,
  said,
} from '../../../../../test/support/agent/followed-chat.ts';
import { answer, question } from '../../../../../test/support/records/chat-records.ts';

/** The chat's own agent hands a part of its task to the session. */
function delegation(sessionId: string) {
  const { info, parts } = answered('a1', 2, 'Let me ask');
  const input = { description: '', prompt: 'Look', subagent_type: 'explore' };
  const state = { status: 'running', input, metadata: { sessionId }, time: { start: 3 } };
  const step = { type: 'tool', tool: 'task', callID: 'call', state };
  return {
    info,
    parts: [...parts, { ...step, id: 'step', sessionID: SESSION, messageID: info.id }],
  };
}

function of(sessionID: string, { info, parts }: HistoryEntry): HistoryEntry {
  return {
    info: { ...info, sessionID },
    parts: parts.map(part => ({ ...part, sessionID })),
  };
}

function sessionCreated(id: string, parentID: string, title = '') {
  return { info: { id, parentID, title, time: { created: 5 } } };
}

test('a subagent is shown with its own feed, named by its task', () => {
  const { hear, hearMessage, sessions, state, store } = followedChat();
  hearMessage(delegation('sub'));
  hearMessage(of('sub', said('s1', 5, `\n  Look   at ${'x'.repeat(200)}\nall of it`)));
  hearMessage(of('sub', answered('s2', 6, 'Seen')));
  const [running] = store.listSubagents(CHAT);
  expect(running).toMatchObject({ agent: 'explore', status: 'running', endedAt: null });
  expect(running?.title).toMatch(/^Look at x{111}…$/);
  hear('session.created', sessionCreated('sub', SESSION, 'Check the tests (@general subagent)'));
  hear('session.idle', { sessionID: 'sub' });
  expect(store.listSubagents(CHAT)).toMatchObject([
    {
      ...{ title: 'Check the tests', agent: 'general', status: 'done', startedAt: 5, endedAt: 7 },
      messages: [{ id: 's1' }, { id: 's2', status: 'done' }],
    },
  ]);
  hear('session.created', sessionCreated('below', 'sub'));
  const step = { messageID: 'a1', callID: 'call' };
  expect(sessions.delegatingStep(SESSION, state, 'below')).toEqual(step);
  expect(sessions.delegatingStep(SESSION, state, 'other')).toBeNull();
});

test('a session that leads to no chat here is nobody’s subagent', () => {
  const { hear, context } = followedChat();
  hear('session.created', sessionCreated('stray', 'unknown'));
  hear('session.created', sessionCreated(SESSION, SESSION));
  for (const [id, parent] of ['1', '2', '3', '4', '5', '6'].entries()) {
    hear('session.created', sessionCreated(parent, id === 0 ? SESSION : `${id}`));
  }
  expect([...context.sessions.keys()]).toEqual([SESSION, '1', '2', '3', '4', '5']);
});

test('what a subagent did outlives an engine that forgot it', async () => {
  const asked: string[] = [];
  const children = [
    { id: 'known', title: 'New', time: { created: 5, updated: 6 } },
    { id: 'lost', title: 'Lost', time: { created: 5, updated: 6 } },
  ];
  const { sessions, store } = followedChat({ status: 'done' }, request => {
    asked.push(request);
    if (request.endsWith('/session/children')) return Response.json(children);
    if (request.endsWith('/known/message')) {
      return Response.json([
        of('known', said('s1', 5, 'Look')),
        of('known', answered('s2', 6, 'New')),
      ]);
    }
    return Response.json([]);
  });
  const messages = [question('s1', 'Look', 5), answer('s2', 'Old')];
  const record = { agent: '', status: 'done', startedAt: 5, endedAt: 7, messages } as const;
  store.putSubagent(CHAT, { ...record, id: 'known', title: 'Old' });
  store.putSubagent(CHAT, { ...record, id: 'lost', title: 'Old' });
  await sessions.reloadSession(CHAT, SESSION);
  expect(store.listSubagents(CHAT)).toMatchObject([
    { title: 'New', status: 'done', messages: [{}, { parts: [{ markdown: 'New' }] }] },
    { title: 'Lost', status: 'done', messages: [{}, { parts: [{ markdown: 'Old' }] }] },
  ]);
  const readAgain = asked.filter(request => request.endsWith('/known/message')).length;
  await sessions.reloadSession(CHAT, SESSION);
  expect(asked.filter(request => request.endsWith('/known/message'))).toHaveLength(readAgain);
});
