import { expect, test } from 'vitest';
import {
  answered,
  CHAT,
  followedChat,
  SESSION,
  said,
  summary,
} from '../../../../../test/support/agent/followed-chat.ts';
import { answer, permission, question } from '../../../../../test/support/records/chat-records.ts';
import type { AssistantMessage, SubagentRecord } from '../../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { EnvironmentEnd } from '../environment/environment-end.ts';

const COMMAND: MessagePart = {
  ...{ type: 'tool', id: 'step', kind: 'shell', title: 'Build', status: 'running' },
  ...{ details: {}, startedAt: 1, endedAt: null },
};

function working(id: string, createdAt: number): AssistantMessage {
  const text: MessagePart = { type: 'text', id: 'text', markdown: 'Half a', streaming: true };
  return { ...answer(id, ''), createdAt, status: 'running', parts: [text, COMMAND, permission()] };
}

const SUBAGENT: SubagentRecord = {
  ...{ id: 'sub', title: 'Look', agent: 'explore', status: 'running', startedAt: 1 },
  ...{ endedAt: null, messages: [working('s1', 1)] },
};

test('an answer whose run was lost ends as it was, whatever the engine says of it later', () => {
  const { context, feed, hearMessage, sessions, state, store } = followedChat();
  store.putMessage(CHAT, question('u1', 'Build it', 1));
  store.putMessage(CHAT, working('a1', 2));
  store.putSubagent(CHAT, SUBAGENT);
  const charge = { sessionId: SESSION, generationId: null, promptTokens: 7, completionTokens: 1 };
  store.addUsage(CHAT, { ...charge, cost: 0.2, at: 3 });
  sessions.interruptChat(CHAT);
  const lost = {
    ...{ status: 'error', interrupted: true, usage: { cost: 0.2 } },
    parts: [{ streaming: false }, { status: 'error' }, { expired: true, decision: null }],
  };
  expect(store.listMessages(CHAT)[1]).toMatchObject(lost);
  expect(store.listSubagents(CHAT)).toMatchObject([
    { status: 'stopped', endedAt: expect.any(Number), messages: [{ interrupted: true }] },
  ]);
  expect(context.chat(CHAT)?.status).toBe('error');
  state.busy = true;
  hearMessage(said('u1', 1, 'Build it'));
  hearMessage(answered('a1', 2, '', { time: { created: 2 } }));
  hearMessage(said('u2', 5, 'Go on'));
  hearMessage(answered('a2', 6, 'Built'));
  expect(store.listMessages(CHAT)[1]).toMatchObject(lost);
  expect(feed().at(-1)).toBe('running: Built');
});

test('an answer keeps the last words that came before its environment ended', async () => {
  const { context, feed, hear, hearMessage, sessions } = followedChat();
  hearMessage(said('u1', 1, 'Tell me'));
  hearMessage(answered('a1', 2, 'Half a', { time: { created: 2 } }));
  hear('message.part.delta', {
    ...{ sessionID: SESSION, messageID: 'a1', partID: 'a1-text' },
    ...{ field: 'text', delta: ' sentence' },
  });
  await new EnvironmentEnd(context, sessions, { cancelHostApprovals() {} }).stopCurrent();
  expect(feed()).toEqual(['user: Tell me', 'error: Half a sentence']);
});

test('an answer that was finished before its environment ended stays finished', async () => {
  const { context, feed, hear, hearMessage, sessions, state } = followedChat();
  hearMessage(said('u1', 1, 'Tell me'));
  hearMessage(answered('a1', 2, 'All'));
  hear('session.idle', { sessionID: SESSION });
  await new EnvironmentEnd(context, sessions, { cancelHostApprovals() {} }).stopCurrent();
  sessions.republish(state);
  expect(feed()).toEqual(['user: Tell me', 'done: All']);
});

test('a chat that a new environment takes over keeps its status', () => {
  const { context, sessions, store } = followedChat();
  store.putMessage(CHAT, working('a1', 2));
  sessions.interruptChat(CHAT, true);
  expect(context.chat(CHAT)?.status).toBe('running');
  expect(store.listMessages(CHAT)).toMatchObject([{ status: 'error' }]);
});

test('a chat on a server goes on', () => {
  const executionTarget = { kind: 'remote', connectionId: 'one', directory: '/' } as const;
  const settings = { ...DEFAULT_TASK_SETTINGS, executionTarget };
  const { sessions, store, told } = followedChat({ settings });
  store.putMessage(CHAT, working('a1', 2));
  sessions.interruptChat(CHAT);
  expect(told).toEqual([]);
});

test('a chat that was at rest is left alone', () => {
  const { sessions, store, told } = followedChat({ status: 'done' });
  store.putMessage(CHAT, answer('a1', 'Done'));
  store.putSubagent(CHAT, { ...SUBAGENT, status: 'done', messages: [] });
  sessions.interruptChat(CHAT);
  expect(told).toEqual([]);
});

test('a turn whose new environment never came up fails, and takes no answers any more', () => {
  const { context, hear, hearMessage, sessions, state, store } = followedChat();
  hearMessage(said('u1', 1, 'Ask me'));
  hearMessage(answered('a1', 2, 'Well', { time: { created: 2 } }));
  const questions = [{ question: 'Which?', options: [] }];
  hear('question.asked', {
    id: 'q',
    sessionID: SESSION,
    questions,
    tool: { messageID: 'a1', callID: 'c' },
  });
  expect(context.chat(CHAT)?.status).toBe('awaiting');
  sessions.failTurn(CHAT);
  expect(context.chat(CHAT)?.status).toBe('error');
  expect(state).toMatchObject({ busy: false, stopped: true });
  expect(store.listMessages(CHAT)[1]).toMatchObject({
    parts: [{ markdown: 'Well' }, { type: 'question', expired: true }],
  });
});

test('the engine is asked again to delete the sessions that it could not', async () => {
  const statuses = [200, 404, 500];
  const { context, env, log, sessions, store } = followedChat({}, request => {
    // Another chat is purged while the engine answers.
    sessions.keepPendingDelete('late', 'late');
    const status = statuses.shift() ?? 200;
    return Response.json(status === 200 || { name: request }, { status });
  });
  for (const id of ['a', 'b', 'c', 'c']) sessions.keepPendingDelete(id, id);
  await sessions.drainPendingDeletes(env);
  const left = () => JSON.stringify(store.getSetting('pendingSessionDeletes', []));
  expect(left()).toBe('[{"chatId":"c","sessionId":"c"},{"chatId":"late","sessionId":"late"}]');
  expect(log).toEqual([expect.stringMatching(/^pending session delete of c: .*DELETE/)]);
  context.env = null;
  await sessions.drainPendingDeletes(env);
  expect(left()).toContain('late');
  for (let count = 0; count < 101; count += 1) sessions.keepPendingDelete('x', `${count}`);
  expect(JSON.parse(left())).toHaveLength(100);
  expect(left()).toMatch(/^\[{"chatId":"x","sessionId":"1"}/);
});

test('a purged chat leaves nothing behind', () => {
  const { context, hearMessage, sessions, store } = followedChat();
  hearMessage(said('u1', 1, 'Hello'));
  store.removeChat(CHAT);
  sessions.forgetChat(CHAT, SESSION);
  hearMessage(answered('a1', 2, 'Hi'));
  expect(context.sessions.size + context.chatToSession.size).toBe(0);
  expect(store.listMessages(CHAT).map(summary)).toEqual([]);
});
