import { expect, test, vi } from 'vitest';
import {
  answered,
  CHAT,
  followedChat,
  SESSION,
  said,
} from '../../../../../test/support/agent/followed-chat.ts';
import { answer, question } from '../../../../../test/support/records/chat-records.ts';
import { APP_NOTE, RESTART_NOTE, SETTINGS_NOTE } from '../../../../domain/agent/agent-notes.ts';
import type { RelayUsage } from '../../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';

const ABORTED = { name: 'MessageAbortedError', data: {} };
const FAILED = { name: 'UnknownError', data: { message: 'broken' } };

function charge(at: number, cost: number | null): RelayUsage {
  return {
    ...{ sessionId: SESSION, generationId: 'one', at, cost },
    ...{ promptTokens: 100, completionTokens: 10 },
  };
}

test('a burst of words is told once, and nothing but its own answer', async () => {
  const { hear, hearMessage, told, state } = followedChat();
  hearMessage(said('u1', 1, 'Hello'));
  hearMessage(answered('a1', 2, 'Hi'));
  hearMessage(said('u2', 3, 'Go on'));
  state.busy = true;
  hearMessage(answered('a2', 4, '', { time: { created: 4 } }));
  told.length = 0;
  for (const delta of ['one ', 'two ', 'three']) {
    hear('message.part.delta', {
      ...{ sessionID: SESSION, messageID: 'a2', partID: 'a2-text' },
      ...{ field: 'text', delta },
    });
  }
  await vi.waitFor(() => expect(told).not.toEqual([]));
  hear('session.status', { sessionID: SESSION, status: { type: 'retry' } });
  expect(told).toEqual([
    {
      type: 'message.updated',
      chatId: CHAT,
      message: expect.objectContaining({
        id: 'a2',
        parts: [expect.objectContaining({ markdown: 'one two three', streaming: true })],
      }),
    },
  ]);
});

test("the application's notes are never shown, and only a restart begins a new answer", () => {
  const { hearMessage, feed } = followedChat();
  hearMessage(said('u1', 1, 'Hello'));
  hearMessage(answered('a1', 2, 'One'));
  hearMessage(said('n1', 3, SETTINGS_NOTE));
  hearMessage(answered('a2', 4, 'two'));
  hearMessage(said('n2', 5, APP_NOTE));
  hearMessage(answered('a3', 6, 'three'));
  hearMessage(said('n3', 7, RESTART_NOTE));
  hearMessage(answered('a4', 8, 'Four'));
  expect(feed()).toEqual(['user: Hello', 'done: One, two, three', 'done: Four']);
});

test('what the engine removes leaves the feed; what it never knew stays', () => {
  const { hear, hearMessage, feed, store } = followedChat();
  store.putMessage(CHAT, question('old', 'Long ago'));
  store.putMessage(CHAT, answer('older', 'I remember'));
  hearMessage(said('u1', 1, 'Hello'));
  hearMessage(answered('a1', 2, 'Hi'));
  hearMessage(said('u2', 3, 'Wrong'));
  hear('message.removed', { sessionID: SESSION, messageID: 'u2' });
  expect(feed()).toEqual(['user: Long ago', 'done: I remember', 'user: Hello', 'done: Hi']);
});

test.each([
  ['done', {}, {}],
  ['error', { error: FAILED }, {}],
  ['done', { error: ABORTED }, {}],
  ['stopped', { error: ABORTED }, { stopped: true }],
  ['awaiting', {}, { asks: true }],
  ['idle', {}, { status: 'idle' }],
] as const)('a turn that ends leaves its chat %s after %j, %j', (status, answer, setup) => {
  const before = 'status' in setup ? setup.status : 'running';
  const { context, hear, hearMessage, state } = followedChat({ status: before, updatedAt: 7 });
  hearMessage(said('u1', 1, 'Hello'));
  hearMessage(answered('a1', 2, 'Hi', answer));
  if ('asks' in setup) hear('question.asked', { id: 'q', sessionID: SESSION, questions: [] });
  if ('stopped' in setup) state.stopped = true;
  hear('session.idle', { sessionID: SESSION });
  const chat = context.chat(CHAT);
  expect(chat?.status).toBe(status);
  expect(chat?.cost).toBe(0.5);
  expect(chat?.updatedAt === 7).toBe(before === 'idle');
});

test("the router's charges take the place of the engine's estimate, each in its own turn", () => {
  const { context, hear, hearMessage, sessions, state, store } = followedChat();
  hearMessage(said('u1', 10, 'Hello'));
  hearMessage(answered('a1', 11, 'Hi'));
  hearMessage(said('u2', 20, 'Go on'));
  hearMessage(answered('a2', 21, 'Then'));
  const costs = () =>
    store
      .listMessages(CHAT)
      .flatMap(message => (message.role === 'assistant' ? [message.usage] : []))
      .map(usage => [usage?.cost, usage?.pending]);
  expect(costs()).toEqual([
    [0.5, true],
    [0.5, true],
  ]);
  sessions.recordUsage(charge(20, null));
  sessions.recordUsage(charge(12, 0.1));
  sessions.recordUsage(charge(13, 0.2));
  sessions.recordUsage({ ...charge(13, 9), sessionId: 'of nobody' });
  expect(costs()).toEqual([
    [0.3, false],
    [0, true],
  ]);
  expect(context.chat(CHAT)).toMatchObject({ cost: 0.3, tokens: { input: 300, output: 30 } });
  sessions.recordUsage(charge(25, 0.4));
  state.stopped = true;
  state.costs.splice(0, 1);
  sessions.usageDraining(SESSION, true);
  expect(costs().at(-1)).toEqual([0.4, true]);
  sessions.usageDraining(SESSION, false);
  expect(costs().at(-1)).toEqual([0.4, false]);
  hear('session.idle', { sessionID: SESSION });
  expect(store.listUsage(CHAT)).toHaveLength(4);
});

test('what a chat has spent grows while its turn works, and is not counted twice at its end', () => {
  const { context, hear, hearMessage, sessions, state } = followedChat();
  hearMessage(said('u1', 10, 'Hello'));
  state.busy = true;
  hearMessage(answered('a1', 11, 'Hi', { time: { created: 11 } }));
  const costs = [charge(12, 0.1), charge(13, 0.2)].map(usage => {
    sessions.recordUsage(usage);
    return context.chat(CHAT)?.cost;
  });
  expect(costs).toEqual([0.1, 0.3]);
  hear('session.idle', { sessionID: SESSION });
  expect(context.chat(CHAT)?.cost).toBe(0.3);
});

test('nothing in a stopped answer works on, though its end was never told', () => {
  const { hear, hearMessage, state, store } = followedChat();
  hearMessage(said('u1', 1, 'Build it'));
  const { info, parts } = answered('a1', 2, 'Half a', { time: { created: 2 } });
  const running = { status: 'running', input: { command: 'make' }, time: { start: 3 } };
  const step = { type: 'tool', tool: 'bash', callID: 'call', state: running };
  state.busy = true;
  hearMessage({
    info,
    parts: [...parts, { ...step, id: 'step', sessionID: SESSION, messageID: 'a1' }],
  });
  const shown = () => store.listMessages(CHAT)[1];
  const working = [{ streaming: true }, { status: 'running' }];
  expect(shown()).toMatchObject({ status: 'running', parts: working });
  state.stopped = true;
  hear('session.idle', { sessionID: SESSION });
  const ended = [{ streaming: false }, { status: 'error' }];
  expect(shown()).toMatchObject({ status: 'stopped', parts: ended });
});

test('a message that arrives while the history is read keeps its place and its end', async () => {
  const running = answered('a1', 2, 'Hi', { time: { created: 2 } });
  const { hearMessage, feed, sessions } = followedChat({}, () => {
    hearMessage(answered('a1', 2, 'Hi there'));
    hearMessage(said('u2', 5, 'Go on'));
    return Response.json([said('u1', 1, 'Hello'), running, said('u3', 9, 'Later')]);
  });
  hearMessage(said('u1', 1, 'Hello'));
  hearMessage(running);
  await sessions.reloadSession(CHAT, SESSION);
  expect(feed()).toEqual(['user: Hello', 'done: Hi there', 'user: Go on', 'user: Later']);
});

test('an engine that cannot be reached fails the reading of a history and loses nothing', async () => {
  const { feed, hearMessage, sessions } = followedChat({}, () => Promise.reject(new Error('gone')));
  hearMessage(said('u1', 1, 'Hello'));
  await expect(sessions.reloadSession(CHAT, SESSION)).rejects.toThrow('gone');
  expect(feed()).toEqual(['user: Hello']);
});

test('a plan goes on to the next turn until it is finished, and then stays where that was', () => {
  const { hear, hearMessage, feed } = followedChat();
  const turn = (number: number, status?: string) => {
    const at = number * 10;
    const { info, parts } = answered(`a${number}`, at + 1, 'words');
    const todos = [{ content: 'Count', status }];
    const call = {
      ...{ id: `p${number}`, callID: `c${number}`, sessionID: SESSION, messageID: info.id },
      ...{ type: 'tool', tool: 'todowrite' },
      state: { status: 'completed', input: { todos }, output: '', time: { start: at, end: at } },
    };
    hearMessage(said(`u${number}`, at, 'Go'));
    hearMessage({ info, parts: status ? [call, ...parts] : parts });
    if (status) hear('todo.updated', { sessionID: SESSION, todos });
    hear('session.idle', { sessionID: SESSION });
    return feed()
      .filter(line => !line.startsWith('user'))
      .map(line => line.includes('plan'));
  };
  expect(turn(1, 'in_progress')).toEqual([true]);
  expect(turn(2)).toEqual([false, true]);
  expect(turn(3, 'completed')).toEqual([false, false, true]);
  expect(turn(4)).toEqual([false, false, true, false]);
  expect(turn(5, 'pending')).toEqual([false, false, true, false, true]);
});

test('what the engine never keeps of a turn outlives the application', async () => {
  const questions = [
    { header: '', question: 'Which?', options: [], multiple: false, custom: true },
  ];
  const parts: readonly MessagePart[] = [
    { type: 'plan', id: 'plan', steps: [{ text: 'Ask', status: 'done' }] },
    { type: 'text', id: 'other id', markdown: 'Before' },
    { type: 'question', id: 'q', questions, answers: [['This']], askedAt: 1 },
  ];
  const usage = { inputTokens: 1, outputTokens: 1, cost: 0, pending: false };
  const { context, feed, sessions, store } = followedChat({}, request =>
    Response.json(
      request.endsWith('/message') ? [said('u1', 1, 'Ask'), answered('a1', 2, 'Before')] : [],
    ),
  );
  context.sessions.clear();
  store.putMessage(CHAT, { ...answer('a1', ''), parts, usage });
  await sessions.reloadSession(CHAT, SESSION);
  expect(feed()).toEqual(['user: Ask', 'done: plan, Before, question']);
  expect(store.listMessages(CHAT)[1]).toMatchObject({ usage });
});
