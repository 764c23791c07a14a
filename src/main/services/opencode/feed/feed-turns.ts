/** Finds the turns in a session's history: a message of the user's and all that answers it. */

import { APP_NOTE, isAgentNote, SETTINGS_NOTE } from '../../../../domain/agent/agent-notes.ts';
import type {
  EngineAssistantMessage,
  EngineMessage,
  EnginePart,
  EngineUserMessage,
} from '../engine-records.ts';

export interface FeedTurn {
  /** Null for answers that come before any message of the user's. */
  readonly user: EngineUserMessage | null;
  readonly answers: readonly EngineAssistantMessage[];
  /** When the next turn began; null for the last one. */
  readonly endedAt: number | null;
}

/** What an engine has told of a session. */
export interface SessionHistory {
  /** The ids of its messages. */
  readonly order: readonly string[];
  readonly messages: ReadonlyMap<string, EngineMessage>;
  readonly parts: ReadonlyMap<string, readonly EnginePart[]>;
}

/** Whether the message is a note of the application's own to the agent, with that prefix if given. */
export function isSettingsMessage(
  { parts }: Pick<SessionHistory, 'parts'>,
  messageId: string,
  prefix?: string,
): boolean {
  return (parts.get(messageId) ?? []).some(
    part =>
      part.type === 'text' &&
      part.synthetic === true &&
      (prefix === undefined ? isAgentNote(part.text) : part.text.startsWith(prefix)),
  );
}

export function turnsOf(history: SessionHistory): readonly FeedTurn[] {
  const turns: FeedTurn[] = [];
  let at = 0;
  while (at < history.order.length) {
    const { turn, next } = turnFrom(history, at);
    if (turn.user || turn.answers.length > 0) turns.push(turn);
    at = next;
  }
  return turns;
}

/** Looks at nothing but the turn itself: it is asked for with every word that arrives. */
export function turnWith(history: SessionHistory, messageId: string): FeedTurn | undefined {
  const place = history.order.lastIndexOf(messageId);
  if (place < 0) return undefined;
  let start = place;
  while (start > 0 && !opensTurn(history, start)) start -= 1;
  const { turn } = turnFrom(history, start);
  const isPartOfIt = [turn.user, ...turn.answers].some(message => message?.id === messageId);
  return isPartOfIt ? turn : undefined;
}

/** When the turn began; every turn has a message. */
export function startOf({ user, answers }: FeedTurn): number {
  return (user ?? answers[0])?.time.created ?? 0;
}

function turnFrom(
  history: SessionHistory,
  start: number,
): { readonly turn: FeedTurn; readonly next: number } {
  let user: EngineUserMessage | null = null;
  const answers: EngineAssistantMessage[] = [];
  let next = start;
  for (; next < history.order.length; next += 1) {
    const message = messageAt(history, next);
    if (message?.role === 'assistant') answers.push(message);
    if (message?.role !== 'user' || !opensTurn(history, next)) continue;
    if (next > start) break;
    user = message;
  }
  const endedAt = messageAt(history, next)?.time.created ?? null;
  return { turn: { user, answers, endedAt }, next };
}

/** What the agent does after most notes still belongs to the turn in which they reached it. */
function opensTurn(history: SessionHistory, place: number): boolean {
  const message = messageAt(history, place);
  return (
    message?.role === 'user' &&
    !isSettingsMessage(history, message.id, SETTINGS_NOTE) &&
    !isSettingsMessage(history, message.id, APP_NOTE)
  );
}

function messageAt({ order, messages }: SessionHistory, place: number) {
  return messages.get(order[place] ?? '');
}
