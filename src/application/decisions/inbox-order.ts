/** Which of the decisions that wait is put before the user. */
import type { Decision } from '../../domain/decisions/decisions.ts';
import type { AppState } from '../app/app-state.ts';

/** Without those whose answer can still be taken back. */
export function pendingDecisions({
  decisions: { open },
  decisionsHeld,
}: Pick<AppState, 'decisions' | 'decisionsHeld'>): readonly Decision[] {
  const held = new Set(decisionsHeld.map(({ id }) => id));
  return held.size === 0 ? open : open.filter(({ id }) => !held.has(id));
}

export interface InboxPlace {
  /** What the user has asked for. */
  readonly chosen: string | null;
  /** What is shown: the user may be writing there, so nothing that comes later takes its place. */
  readonly shown: string | null;
}

/** Answered by an agent at the moment, a question can wait. */
export function currentDecision(
  pending: readonly Decision[],
  { chosen, shown }: InboxPlace,
): Decision | null {
  const waiting = pending.filter(decision => !isThinking(decision));
  return (
    pending.find(({ id }) => id === chosen) ??
    waiting.find(({ id }) => id === shown) ??
    waiting[0] ??
    pending[0] ??
    null
  );
}

export function isThinking(decision: Decision): boolean {
  return decision.kind === 'question' && decision.delegation?.status === 'thinking';
}
