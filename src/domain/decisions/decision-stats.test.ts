import { expect, test } from 'vitest';
import { decisionRecord } from '../../../test/support/records/chat-records.ts';
import type { DecisionRecord } from '../chats/chat-records.ts';
import type { PermissionPart } from '../chats/message-parts.ts';
import { decisionStats } from './decision-stats.ts';
import type { Decision } from './decisions.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const USER = { kind: 'user' } as const;
const AGENT = {
  kind: 'agent',
  agentId: 'a',
  name: 'a',
  modelId: 'm',
  reasoningEffort: null,
} as const;

/** Local time in March 2026. */
const at = (day: number, hours: number, minutes = 0) =>
  new Date(2026, 2, day, hours, minutes).getTime();

function waiting(askedAt: number): Decision {
  return {
    id: 'open',
    kind: 'permission',
    chatId: 'c',
    chatTitle: '',
    folder: null,
    askedAt,
    subagent: null,
    part: {} as PermissionPart,
  };
}

function ended(askedAt: number, endedAt: number, fields: Partial<DecisionRecord>): DecisionRecord {
  return { ...decisionRecord('d', 'c', endedAt), askedAt, ...fields };
}

test('a wait over midnight counts for both days', () => {
  const stats = decisionStats([], [waiting(at(9, 23, 30))], at(10, 0, 20));
  expect(stats.week.map(({ ms }) => ms / MINUTE)).toEqual([0, 0, 0, 0, 0, 30, 20]);
  expect(stats).toMatchObject({
    todayMs: 20 * MINUTE,
    waitingNowMs: 50 * MINUTE,
    slowestKind: 'permission',
    averageAnswerMs: null,
  });
});

test('days count only what falls into them; an answer counts from when it was asked', () => {
  const now = at(10, 12);
  const records = [
    ended(at(2, 12), at(9, 1), { outcome: 'answered', by: USER }),
    ended(at(10, 9), at(10, 10), { outcome: 'answered', by: AGENT }),
    ended(at(10, 9), at(10, 10), { outcome: 'dismissed', by: USER }),
    ended(at(10, 8), at(10, 9), { outcome: 'expired' }),
    // The clock was set back.
    ended(at(10, 9), at(10, 8), { outcome: 'answered', by: USER }),
    ended(at(1, 8), at(2, 9), { outcome: 'answered', by: USER }),
  ];
  const stats = decisionStats(records, [], now);
  expect(stats.week.map(({ ms }) => ms / HOUR)).toEqual([24, 24, 24, 24, 24, 1, 3]);
  expect(stats).toMatchObject({
    waitingNowMs: 0,
    averageAnswerMs: Math.round((at(9, 1) - at(2, 12)) / 2),
    slowestKind: 'question',
    decidedToday: 3,
    byAgentsToday: 1,
  });
});
