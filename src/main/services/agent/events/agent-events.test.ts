import { expect, test } from 'vitest';
import { CHAT, followedChat, SESSION } from '../../../../../test/support/agent/followed-chat.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { UNTITLED_CHAT } from '../../../../domain/chats/chat-titles.ts';
import type { SessionState } from '../sessions/session-state.ts';

type HeardEvent = readonly [type: string, properties: object];

const busy: HeardEvent = ['session.status', { status: { type: 'busy' } }];
const retry: HeardEvent = ['session.status', { status: { type: 'retry', attempt: 1 } }];
const idle: HeardEvent = ['session.idle', {}];
const failed: HeardEvent = ['session.error', { error: { name: 'UnknownError' } }];
const aborted: HeardEvent = ['session.error', { error: { name: 'MessageAbortedError' } }];
const question: HeardEvent = ['question.asked', { id: 'q', questions: [{ question: 'Which?' }] }];
const permission: HeardEvent = ['permission.asked', { id: 'p', permission: 'webfetch' }];

test.each<
  [string, ChatRecord['status'], Partial<SessionState>, readonly HeardEvent[], ChatRecord['status']]
>([
  ['is done when its turn ends', 'running', {}, [busy, idle], 'done'],
  ['works on while a model is asked again', 'running', {}, [busy, retry], 'running'],
  ['works on when only an earlier turn ends', 'running', { awaitsTurn: true }, [idle], 'running'],
  [
    'works on when its turn ends while the next message is prepared',
    'running',
    { awaitsRequest: true },
    [busy, idle],
    'running',
  ],
  ['is found at work after its message seemed lost', 'error', {}, [busy], 'running'],
  ['stays stopped whatever still arrives', 'stopped', { stopped: true }, [busy, failed], 'stopped'],
  ['fails with its turn', 'running', {}, [busy, failed, idle], 'error'],
  ['does not fail when a refusal ends its turn', 'running', {}, [busy, aborted, idle], 'done'],
  ['waits for the user who is asked', 'running', {}, [busy, question], 'awaiting'],
  ['waits for the leave that it needs', 'running', {}, [busy, permission], 'awaiting'],
  [
    'works on once all that it asked is answered',
    'running',
    {},
    [
      ...[busy, question, permission],
      ['question.replied', { requestID: 'q', answers: [['This']] }],
      ['permission.replied', { requestID: 'p', reply: 'once' }],
    ],
    'running',
  ],
  ['asks nothing once it is stopped', 'stopped', { stopped: true }, [question], 'stopped'],
])('a chat %s', (_, status, known, events, expected) => {
  const { hear, store, state, context } = followedChat({ status });
  const settings = context.chat(CHAT)?.settings;
  if (settings) context.patchChat(CHAT, { settings: { ...settings, approvals: 'always' } });
  Object.assign(state, known);
  for (const [type, properties] of events) hear(type, { sessionID: SESSION, ...properties });
  expect(store.getChat(CHAT)?.status).toBe(expected);
});

test.each([
  ['an untitled chat takes it', {}, 'Fix the tests', 'Fix the tests'],
  ['a chat keeps its own', { title: 'Mine', titleLabel: null }, 'Fix the tests', 'Mine'],
  ['a placeholder is none', {}, 'NEW SESSION - 2026-01-01', UNTITLED_CHAT],
])("of the engine's titles, %s", (_, fields, title, expected) => {
  const { hear, store } = followedChat({ title: UNTITLED_CHAT, ...fields });
  hear('session.updated', { info: { id: SESSION, title } });
  expect(store.getChat(CHAT)?.title).toBe(expected);
});

test('the window is told while the engine waits to ask the model again', () => {
  const { hear, told } = followedChat({ status: 'running' });
  for (const [type, properties] of [busy, retry, busy, busy]) {
    hear(type, { sessionID: SESSION, ...properties });
  }
  const retries = told.flatMap(event => (event.type === 'chat.network' ? [event.retry] : []));
  expect(retries).toEqual([{ attempt: 1 }, null]);
});

test('an incomplete event changes nothing, and neither does one of a stranger', () => {
  const { hear, told, state } = followedChat();
  const message = { id: 'm', sessionID: SESSION, role: 'assistant', time: { created: 1 } };
  expect(() => hear('message.updated', { info: message })).toThrow('incomplete message update');
  expect(() => hear('question.asked', { sessionID: SESSION, id: '', questions: [] })).toThrow();
  hear('session.idle', { sessionID: 'stranger' });
  hear('constructor', {});
  expect(state.order).toEqual([]);
  expect(told).toEqual([]);
});
