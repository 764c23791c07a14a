/** Calls by the day on which they began. */
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import { midnightBefore } from '../../domain/chats/chat-rules.ts';

export interface CallDay {
  readonly key: 'today' | 'yesterday' | 'date';
  /** Its first moment. */
  readonly date: number;
  readonly calls: readonly CallSummary[];
}

/** The newest first. */
export function groupCallsByDay(calls: readonly CallSummary[], now: number): readonly CallDay[] {
  const newestFirst = [...calls].sort((a, b) => b.startedAt - a.startedAt);
  const days = Map.groupBy(newestFirst, ({ startedAt }) => midnightBefore(startedAt, 0));
  return Array.from(days, ([date, calls]) => ({ key: keyOf(date, now), date, calls }));
}

function keyOf(date: number, now: number): CallDay['key'] {
  if (date === midnightBefore(now, 0)) return 'today';
  return date === midnightBefore(now, 1) ? 'yesterday' : 'date';
}
