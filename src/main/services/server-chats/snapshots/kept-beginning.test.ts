import { expect, test } from 'vitest';
import type { AssistantMessage, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { withBeginning } from './kept-beginning.ts';

const user = (at: number): MessageRecord => {
  const text = `request ${at}`;
  return { id: `user-${at}`, role: 'user', createdAt: at, text, attachments: [] };
};

function answer(at: number, steps: string, id = `answer-${at}`): AssistantMessage {
  const parts = [...steps].map(step => ({ type: 'text', id: step, markdown: step }) as const);
  const usage = { inputTokens: 0, outputTokens: steps.length, cost: null, pending: false };
  const message = { id, createdAt: at, modelId: '', parts, usage, error: null } as const;
  return { ...message, role: 'assistant', status: 'done' };
}

const old = [user(1), answer(2, 'ab')];

test.each([
  [
    'the turns that the engine no longer gives stay',
    [...old, user(3), answer(4, 'cd')],
    [user(3), answer(4, 'cde'), user(5)],
    [...old, user(3), answer(4, 'cde'), user(5)],
  ],
  [
    'so do the first steps of a turn whose end it gives',
    [...old, user(3), answer(4, 'cdef')],
    [answer(6, 'efg'), user(7)],
    [...old, user(3), answer(4, 'cdefg'), user(7)],
  ],
  [
    'a message that was taken back among those that it gives is gone',
    [...old, user(3), answer(4, 'c'), user(5)],
    [user(3), answer(4, 'c')],
    [...old, user(3), answer(4, 'c')],
  ],
])('%s', (_, stored, given, whole) => {
  const merged = withBeginning(given, stored);
  const seen = (messages: readonly MessageRecord[]) =>
    messages.map(message => [
      message.id,
      message.role === 'assistant' ? message.parts.map(({ id }) => id).join('') : message.text,
    ]);
  expect(seen(merged)).toEqual(seen(whole));
});
