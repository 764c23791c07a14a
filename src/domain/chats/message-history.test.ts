import { expect, test } from 'vitest';
import type { MessageRecord, UserMessage } from './chat-records.ts';
import {
  keepStreamedItems,
  lastContextTokens,
  repairBlankUserMessages,
  userTextHistory,
} from './message-history.ts';

const said = (id: string, text: string): UserMessage => ({
  id,
  role: 'user',
  createdAt: 0,
  text,
  attachments: [],
});
const compaction: UserMessage = { ...said('c', ''), compaction: 'auto' };
const answer = (contextTokens?: number): MessageRecord => ({
  id: 'answer',
  role: 'assistant',
  createdAt: 0,
  modelId: '',
  parts: [],
  status: 'done',
  usage: null,
  error: null,
  ...(contextTokens !== undefined && { contextTokens }),
});

test('what was streamed during a load is newer than the load', () => {
  const current = [said('a', 'old'), said('b', 'new'), said('c', 'newest')];
  const merged = keepStreamedItems([said('a', 'A'), said('b', 'B')], current, new Set(['b', 'c']));
  expect(merged.map(({ text }) => text)).toEqual(['A', 'new', 'newest']);
});

test.each<[string, MessageRecord[], boolean, string[]]>([
  ['by its id', [said('a', 'A'), said('b', 'B')], false, ['A', 'B']],
  ['by its place', [said('a', 'A'), said('x', 'X')], true, ['A', 'X']],
  [
    'not by its place while messages are on their way',
    [said('x', 'X'), said('y', 'Y')],
    false,
    ['A'],
  ],
  ['never twice', [said('x', 'X'), said('a', 'A')], true, ['A']],
])('a message that lost its text gets it back %s', (_, previous, byPosition, texts) => {
  const history = [compaction, said('a', 'A'), said('b', '')];
  const repaired = repairBlankUserMessages(history, previous, byPosition);
  expect(userTextHistory(repaired).toReversed()).toEqual(texts);
  expect(repaired[0]).toBe(compaction);
});

test('recall gives each text once in a row, the newest first', () => {
  const messages = ['A', 'A', ' ', 'B', 'A'].map((text, index) => said(`${index}`, text));
  expect(userTextHistory(messages)).toEqual(['A', 'B', 'A']);
});

test('the size of the context is unknown after it was summed up', () => {
  expect(lastContextTokens([answer(7), answer(), said('a', 'A')])).toBe(7);
  expect(lastContextTokens([answer(7), compaction, answer()])).toBeNull();
});
