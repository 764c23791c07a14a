import { expect, test } from 'vitest';
import { answer, chat } from '../../../test/support/records/chat-records.ts';
import type { AssistantMessage } from '../chats/chat-records.ts';
import { chatSpend, routerUsage } from './usage.ts';
import { summarizeUsage } from './usage-summary.ts';

test.each([
  [
    { input_tokens: 10, cache_read_input_tokens: 90, output_tokens: 5 },
    { cost: null, promptTokens: 100, completionTokens: 5 },
  ],
  [
    { cost: ' 0.25 ', prompt_tokens: 7.9, input_tokens: 99, completion_tokens: -1 },
    { cost: 0.25, promptTokens: 7, completionTokens: 0 },
  ],
  [
    { cost: '1e3', input_tokens: '7' },
    { cost: null, promptTokens: 0, completionTokens: 0 },
  ],
])('reads the usage %j', (usage, expected) => {
  expect(routerUsage(usage)).toEqual(expected);
});

test('a chat without a price for every answer may still cost more', () => {
  const amount = { inputTokens: 1, outputTokens: 2 };
  const priced = [0.1, 0.2].map(cost => ({ ...amount, cost }));
  const free = { ...amount, cost: null, pending: false };
  const tokens = { input: 3, output: 6 };
  expect(chatSpend([...priced, free])).toEqual({ cost: 0.3, tokens, costPending: false });
  expect(chatSpend([{ ...amount, cost: null }]).costPending).toBe(true);
});

const DAY = 86_400_000;
const NOW = Date.UTC(2026, 2, 31, 12);

function turn(daysAgo: number, cost: number | null, modelId = 'm', tokens = 10): AssistantMessage {
  const usage = { cost, inputTokens: tokens, outputTokens: 0, pending: false };
  return { ...answer('a', ''), createdAt: NOW - daysAgo * DAY, modelId, usage };
}

function summary(turns: Readonly<Record<string, AssistantMessage[]>>, range: '7d' | 'all' = 'all') {
  const chats = Object.keys(turns).map(id => chat(id));
  return summarizeUsage(chats, id => turns[id] ?? [], range, NOW, 0);
}

test.each([
  ['nothing', [], 'day', 7, 0],
  ['three days', [3], 'day', 7, 1],
  ['ten days', [10], 'day', 11, 1],
  ['thirty days', [29], 'day', 30, 1],
  ['a month and a day', [30], 'month', 1, 1],
  ['20 months', [610, 400, 1], 'month', 12, 1],
  ['the future', [-1], 'day', 7, 0],
])('tells a history of %s', (_, ages, bucket, count, cost) => {
  const { buckets, ...told } = summary({ a: ages.map(age => turn(age, 1)) });
  expect(told).toMatchObject({ bucket, cost, tasks: cost });
  expect(buckets).toHaveLength(count);
  expect(buckets.reduce((sum, part) => sum + part.cost, 0)).toBe(cost);
});

test('names the dearest models and chats first', () => {
  const told = summary(
    {
      cheap: [turn(1, 0.1, 'small', 500)],
      dear: [turn(2, 0.1, 'small'), turn(3, 0.2, 'large'), turn(8, 5, 'large')],
    },
    '7d',
  );
  expect(told.cost).toBe(0.4);
  expect(told.models.map(({ modelId, cost, share }) => [modelId, cost, share])).toEqual([
    ['small', 0.2, 0.5],
    ['large', 0.2, 0.5],
  ]);
  expect(told.top).toMatchObject([
    { chatId: 'dear', modelId: 'large', cost: 0.3, lastAt: NOW - 2 * DAY },
    { chatId: 'cheap', modelId: 'small' },
  ]);
});

test('without prices, tokens tell the shares', () => {
  const shares = (...tokens: number[]) => {
    const turns = tokens.map((count, index) => turn(1, null, `m${index}`, count));
    return summary({ a: turns }).models.map(({ share }) => share);
  };
  expect(shares(10, 30)).toEqual([0.75, 0.25]);
  expect(shares(0, 0)).toEqual([0, 0]);
});
