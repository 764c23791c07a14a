/** Tells a turn of a session as the one answer that the feed shows for it. */

import { closeParts, isOpenRequest } from '../../../../domain/agent/interruption.ts';
import type { AssistantMessage, TurnUsage } from '../../../../domain/chats/chat-records.ts';
import type { PlanPart } from '../../../../domain/chats/message-parts.ts';
import { withEarlierCards } from '../../opencode/feed/earlier-cards.ts';
import { type FeedTurn, startOf } from '../../opencode/feed/feed-turns.ts';
import { errorText, wasAborted } from '../../opencode/mapping/error-text.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import { mapTurn, planOfTurn } from '../../opencode/mapping/turn.ts';
import type { TurnCard } from '../../opencode/mapping/turn-cards.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { estimatedUsage, reportedUsage } from '../sessions/turn-usage.ts';

/** What is known of a turn from before this run of its session. */
export interface EarlierTurn {
  /** Its run was lost: whatever the engine says, the turn stays as it was. */
  readonly interrupted: AssistantMessage | undefined;
  /** As it was stored when the history was read: the engine keeps neither cards nor charges. */
  readonly stored: AssistantMessage | undefined;
}

/** All that decides how a turn looks beside the engine's messages and their parts. */
export interface TurnFacts {
  readonly cards: readonly TurnCard[];
  /** The plan that the agent has now; only the newest turn is given it. */
  readonly plan: PlanPart | null;
  readonly status: AssistantMessage['status'];
  readonly usage: TurnUsage | null;
}

export function turnFacts(state: SessionState, turn: FeedTurn, earlier: EarlierTurn): TurnFacts {
  const cards = cardsOf(state, turn);
  const isLast = turn.endedAt === null;
  const isComplete = Boolean(turn.answers.at(-1)?.time.completed);
  const isWorking = state.busy || !(isComplete || state.stopped || earlier.stored);
  const busy = isLast && isWorking && !earlier.interrupted;
  const end = busy ? 'running' : endOf(turn, isLast && state.stopped, earlier);
  const usage = busy ? null : usageOf(state, turn, earlier);
  const mayGrow = isLast && end === 'stopped' && state.draining > 0;
  return {
    cards,
    plan: isLast ? state.plan : null,
    status: cards.some(({ part }) => isOpenRequest(part)) ? 'awaiting' : end,
    usage: usage && mayGrow ? { ...usage, pending: true } : usage,
  };
}

/** Null for a turn without an answer. */
export function turnMessage(
  state: SessionState,
  turn: FeedTurn,
  earlier: EarlierTurn,
  { cards, plan, status, usage }: TurnFacts,
  context: MappingContext,
): AssistantMessage | null {
  const { interrupted } = earlier;
  if (interrupted) return { ...interrupted, usage: usage ?? interrupted.usage };
  const last = turn.answers.at(-1);
  const partsOf = (id: string) => state.parts.get(id) ?? [];
  const message = mapTurn(turn.answers, partsOf, context, {
    plan: shownPlan(plan, planOfTurn(turn.answers, partsOf), earlier),
    permissions: cards,
    status,
    usage,
    error: last ? errorText(last) : null,
    request: turn.user ?? undefined,
    knownFiles: state.knownFiles,
  });
  if (!message) return null;
  // The engine may have been gone before it could tell of their end.
  const parts =
    status === 'stopped' || status === 'error' ? closeParts(message.parts) : message.parts;
  return { ...message, parts: withEarlierCards(parts, earlier.stored?.parts ?? []) };
}

/**
 * An open plan goes along with the newest turn. A finished one stays with the turn that finished
 * it: over a later one it would call work done that has not begun.
 */
function shownPlan(
  current: PlanPart | null,
  written: PlanPart | null,
  { stored }: EarlierTurn,
): PlanPart | null {
  if (!current) return written && written.steps.length > 0 && isFinished(written) ? written : null;
  const isOwn = written !== null || stored?.parts.some(({ type }) => type === 'plan');
  return isOwn || !isFinished(current) ? current : null;
}

function isFinished({ steps }: PlanPart): boolean {
  return steps.every(({ status }) => status === 'done' || status === 'skipped');
}

/** A card whose answer is unknown belongs to the newest turn. */
function cardsOf(state: SessionState, turn: FeedTurn): readonly TurnCard[] {
  const entries = [...state.permissions.values(), ...state.questions.values()];
  const answers = new Set(turn.answers.map(({ id }) => id));
  const own = entries.filter(({ messageID }) => answers.has(messageID));
  if (turn.endedAt !== null) return own;
  const astray = entries.filter(
    ({ messageID }) => state.messages.get(messageID)?.role !== 'assistant',
  );
  return [...own, ...astray];
}

function endOf(
  { answers }: FeedTurn,
  stopped: boolean,
  { stored }: EarlierTurn,
): AssistantMessage['status'] {
  const last = answers.at(-1);
  if (stopped) return 'stopped';
  if (last?.error) return wasAborted(last.error) ? 'stopped' : 'error';
  // The engine was ended before it could complete the answer.
  return last?.time.completed || !stored ? 'done' : stored.status;
}

function usageOf(
  state: SessionState,
  turn: FeedTurn,
  { interrupted, stored }: EarlierTurn,
): TurnUsage {
  const reported = reportedUsage(state.costs, startOf(turn), turn.endedAt);
  if (reported) return reported;
  // A fork doesn't pay again for what it took over, though the engine counts it.
  const settled = (interrupted ?? stored)?.usage;
  return settled?.pending === false ? settled : estimatedUsage(turn.answers);
}
