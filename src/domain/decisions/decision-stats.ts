/** How long agents have waited for the user, over the days for which decisions are remembered. */
import type { DecisionRecord } from '../chats/chat-records.ts';
import { midnightBefore, nextMidnight } from '../chats/chat-rules.ts';
import type { Decision } from './decisions.ts';

const DAYS = 7;

export interface DecisionStats {
  /** Of all that is open, together. */
  readonly waitingNowMs: number;
  readonly todayMs: number;
  /** The oldest first; the last one is today. */
  readonly week: readonly WaitingDay[];
  /** Null when the user has answered nothing in these days. */
  readonly averageAnswerMs: number | null;
  readonly slowestKind: Decision['kind'] | null;
  readonly decidedToday: number;
  readonly byAgentsToday: number;
}

interface WaitingDay {
  /** Its local midnight. */
  readonly day: number;
  readonly ms: number;
}

interface Wait extends Pick<Decision, 'kind'> {
  readonly from: number;
  readonly to: number;
}

export function decisionStats(
  records: readonly DecisionRecord[],
  open: readonly Decision[],
  now: number,
): DecisionStats {
  const days = Array.from({ length: DAYS }, (_, index) => midnightBefore(now, DAYS - 1 - index));
  const today = midnightBefore(now, 0);
  const [start = today] = days;
  const end = nextMidnight(today);
  const waits: readonly Wait[] = [
    ...open.map(({ askedAt, kind }) => ({ kind, from: askedAt, to: now })),
    ...records.map(({ askedAt, endedAt, kind }) => ({ kind, from: askedAt, to: endedAt })),
  ];
  const week = days.map(day => ({ day, ms: waited(waits, day, nextMidnight(day)) }));
  const ended = records.filter(({ endedAt }) => endedAt >= start && endedAt < end);
  const decidedToday = ended.filter(
    ({ endedAt, outcome }) => endedAt >= today && outcome !== 'expired',
  );
  return {
    waitingNowMs: open.reduce((sum, { askedAt }) => sum + Math.max(0, now - askedAt), 0),
    todayMs: week.at(-1)?.ms ?? 0,
    week,
    averageAnswerMs: averageAnswer(ended),
    slowestKind: slowest(waits, start, end),
    decidedToday: decidedToday.length,
    byAgentsToday: decidedToday.filter(({ by }) => by?.kind === 'agent').length,
  };
}

/** How much of the waiting fell between the two times. */
function waited(waits: readonly Wait[], start: number, end: number): number {
  return waits.reduce(
    (sum, { from, to }) => sum + Math.max(0, Math.min(to, end) - Math.max(from, start)),
    0,
  );
}

function averageAnswer(records: readonly DecisionRecord[]): number | null {
  const answered = records.filter(
    ({ outcome, by }) => outcome === 'answered' && by?.kind === 'user',
  );
  if (answered.length === 0) return null;
  const total = answered.reduce(
    (sum, { askedAt, endedAt }) => sum + Math.max(0, endedAt - askedAt),
    0,
  );
  return Math.round(total / answered.length);
}

function slowest(waits: readonly Wait[], start: number, end: number): Decision['kind'] | null {
  const of = (kind: Decision['kind']) =>
    waited(
      waits.filter(wait => wait.kind === kind),
      start,
      end,
    );
  const questions = of('question');
  const permissions = of('permission');
  if (Math.max(questions, permissions) === 0) return null;
  return permissions > questions ? 'permission' : 'question';
}
