/** Makes the feed of a chat from the history of its session, turn by turn as for a chat of this computer. */
import { toMillionth } from '../../../../domain/account/money.ts';
import { closeParts } from '../../../../domain/agent/interruption.ts';
import type {
  AssistantMessage,
  MessageRecord,
  TurnUsage,
} from '../../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';
import { PROVIDER_ID } from '../../opencode/config/router-provider.ts';
import type { EngineAssistantMessage } from '../../opencode/engine-records.ts';
import { withEarlierCards } from '../../opencode/feed/earlier-cards.ts';
import {
  type FeedTurn,
  isSettingsMessage,
  type SessionHistory,
  turnsOf,
} from '../../opencode/feed/feed-turns.ts';
import { sdkTokenTotals } from '../../opencode/feed/token-totals.ts';
import { errorText, wasAborted } from '../../opencode/mapping/error-text.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import { mapTurn } from '../../opencode/mapping/turn.ts';
import { mapUserMessage } from '../../opencode/mapping/user-message.ts';
import type { DecisionCard } from '../agent-decisions.ts';
import type { PlacedCard } from './waiting-cards.ts';

export const INTERRUPTED = 'remote-session-interrupted';

/** All that decides how a feed looks beside the engine's messages and their parts. */
export interface FeedFacts {
  readonly mapping: MappingContext;
  /** The engine pays for its models with the account of this computer. */
  readonly isPriced: boolean;
  /** The cards that wait for the user. */
  readonly cards: readonly PlacedCard[];
  /** Nothing works any more on the last answer, which has not ended. */
  readonly interrupted: boolean;
  /** A card as the user last saw or answered it. */
  readonly answered: (requestId: string) => DecisionCard | undefined;
  /** As it was shown before. */
  readonly earlier: (messageId: string) => MessageRecord | undefined;
}

export interface SessionFeed {
  readonly messages: readonly MessageRecord[];
  /** The files that were there before the newest turn. */
  readonly filesBefore: ReadonlySet<string>;
}

export function feedOf(
  history: SessionHistory,
  facts: FeedFacts,
  knownFiles: ReadonlySet<string> = new Set(),
): SessionFeed {
  const messages: MessageRecord[] = [];
  let [filesBefore, files] = [knownFiles, knownFiles];
  for (const turn of turnsOf(history)) {
    filesBefore = files;
    const request = requestOf(history, turn, facts);
    const answer = answerOf(history, turn, facts, files);
    if (request) messages.push(request);
    if (!answer) continue;
    messages.push(answer);
    const paths = answer.parts.flatMap(part => (part.type === 'file' ? [part.path] : []));
    if (paths.length > 0) files = new Set([...files, ...paths]);
  }
  return { messages, filesBefore };
}

/** Providers of the server's own charge in their own way, and are never part of the account. */
export function usageOf(answers: readonly EngineAssistantMessage[], isPriced: boolean): TurnUsage {
  const costs = answers.map(({ cost }) => Number(cost));
  const isRouted = answers.every(({ providerID }) => providerID === PROVIDER_ID);
  const hasPrice = isPriced && isRouted && answers.length > 0 && costs.every(Number.isFinite);
  return {
    ...sdkTokenTotals(answers),
    cost: hasPrice ? toMillionth(costs.reduce((total, cost) => total + cost, 0)) : null,
    pending: !hasPrice && isRouted,
  };
}

function requestOf(
  history: SessionHistory,
  { user }: FeedTurn,
  { mapping }: FeedFacts,
): MessageRecord | null {
  const parts = user ? (history.parts.get(user.id) ?? []) : [];
  if (!user || parts.length === 0 || isSettingsMessage(history, user.id)) return null;
  return mapUserMessage(user, parts, mapping);
}

function answerOf(
  history: SessionHistory,
  turn: FeedTurn,
  facts: FeedFacts,
  knownFiles: ReadonlySet<string>,
): AssistantMessage | null {
  const { answers, user } = turn;
  const [first] = answers;
  if (!first) return null;
  const cards = cardsOf(turn, facts.cards);
  const failed = answers.find(({ error }) => error);
  const earlier = facts.earlier(first.id);
  const shown = earlier?.role === 'assistant' ? earlier : undefined;
  const isLost = !failed && cards.length === 0 && wasLost(turn, facts, shown);
  const status = statusOf(turn, { isAwaited: cards.length > 0, isLost });
  const answer = mapTurn(answers, id => history.parts.get(id) ?? [], facts.mapping, {
    plan: null,
    planFromSteps: true,
    permissions: cards,
    status,
    usage: usageOf(answers, facts.isPriced),
    error: failed ? errorText(failed) : isLost ? INTERRUPTED : null,
    request: user ?? undefined,
    knownFiles,
  });
  if (!answer) return null;
  const hasEnded = status === 'stopped' || status === 'error';
  const parts = hasEnded ? closeParts(answer.parts) : answer.parts;
  return { ...answer, parts: withEarlierCards(parts, answeredCards(shown?.parts ?? [], facts)) };
}

/** A card that names no message belongs to the newest turn. */
function cardsOf({ answers, endedAt }: FeedTurn, cards: readonly PlacedCard[]) {
  const ids = new Set(answers.map(({ id }) => id));
  return cards.filter(({ messageId }) =>
    messageId === undefined ? endedAt === null : ids.has(messageId),
  );
}

function wasLost(
  { answers, endedAt }: FeedTurn,
  { interrupted }: FeedFacts,
  shown: AssistantMessage | undefined,
): boolean {
  if (answers.at(-1)?.time.completed !== undefined) return false;
  return (endedAt === null && interrupted) || shown?.error === INTERRUPTED;
}

function statusOf(
  { answers }: FeedTurn,
  { isAwaited, isLost }: { readonly isAwaited: boolean; readonly isLost: boolean },
): AssistantMessage['status'] {
  if (isAwaited) return 'awaiting';
  if (isLost) return 'error';
  const failed = answers.find(({ error }) => error);
  if (failed) return wasAborted(failed.error) ? 'stopped' : 'error';
  return answers.every(({ time }) => time.completed !== undefined) ? 'done' : 'running';
}

/** What the user has answered stays in the turn, though the engine forgets it. */
function answeredCards(
  parts: readonly MessagePart[],
  { cards, answered }: FeedFacts,
): readonly MessagePart[] {
  const waiting = new Set(cards.map(({ part }) => part.id));
  return parts
    .filter(({ id }) => !waiting.has(id))
    .map(part =>
      part.type === 'permission' || part.type === 'question' ? (answered(part.id) ?? part) : part,
    );
}
