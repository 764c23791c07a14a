/** How the decisions of the user are named, ordered and kept. */
import type { DecisionRecord } from '../chats/chat-records.ts';
import { midnightBefore } from '../chats/chat-rules.ts';
import { VerdalError } from '../ports/port-errors.ts';
import type { ExecutionTarget } from '../tasks/task-settings.ts';
import type { Decision } from './decisions.ts';
import { splitQuestion } from './question-text.ts';

/** Today and the days before it whose decisions are remembered. */
const RECORD_DAYS = 7;
export const DECISION_RECORDS_MAX = 500;

export function decisionTitle(decision: Decision): string {
  if (decision.kind === 'permission') return decision.part.action;
  const [first] = decision.part.questions;
  return first ? first.header.trim() || splitQuestion(first.question).ask : '';
}

/** What holds up a whole task comes before what holds up a subagent. */
export function sortDecisions(decisions: readonly Decision[]): readonly Decision[] {
  const ofSubagent = ({ subagent }: Decision) => Number(subagent !== null);
  return decisions.toSorted(
    (one, other) => ofSubagent(one) - ofSubagent(other) || one.askedAt - other.askedAt,
  );
}

/** Decisions that ended before this time are forgotten. */
export function recordsSince(now: number): number {
  return midnightBefore(now, RECORD_DAYS - 1);
}

export function recentRecords(
  records: readonly DecisionRecord[],
  now: number,
  maximum = DECISION_RECORDS_MAX,
): readonly DecisionRecord[] {
  const since = recordsSince(now);
  return records
    .filter(({ endedAt }) => endedAt >= since)
    .toSorted((one, other) => other.endedAt - one.endedAt)
    .slice(0, maximum);
}

/** Who may answer the questions of a task on a server, that server has to know. */
export function supportsDecisionDelegation(target: ExecutionTarget | null | undefined): boolean {
  return target?.kind !== 'remote';
}

export function assertDecisionDelegation(target: ExecutionTarget | null | undefined): void {
  if (!supportsDecisionDelegation(target)) {
    throw new VerdalError('remote-decision-delegation-requires-server-authority');
  }
}
