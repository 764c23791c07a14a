/** The engine gives only the newest messages of a long session: what is stored of the others stays. */
import type { AssistantMessage, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { mergedFeed } from '../../opencode/feed/merged-feed.ts';
import { isPassing } from './added-messages.ts';

export function withBeginning(
  feed: readonly MessageRecord[],
  stored: readonly MessageRecord[],
): readonly MessageRecord[] {
  const [first, ...later] = feed;
  if (!first) return stored;
  const start = first.role === 'assistant' ? withEarlierSteps(first, stored) : first;
  return mergedFeed(
    [start, ...later],
    stored,
    message => message.createdAt < start.createdAt && !isPassing(message),
  );
}

/** A turn whose first steps the engine no longer gives: they are where the rest was stored before. */
export function withEarlierSteps(
  answer: AssistantMessage,
  stored: readonly MessageRecord[],
): AssistantMessage {
  const ids = new Set(answer.parts.map(({ id }) => id));
  const known = stored
    .filter(message => message.role === 'assistant')
    .findLast(({ parts }) => parts.some(({ id }) => ids.has(id)));
  if (!known || known.id === answer.id) return answer;
  const place = known.parts.findIndex(({ id }) => ids.has(id));
  const hasPlan = answer.parts.some(({ type }) => type === 'plan');
  const earlier = known.parts.slice(0, place).filter(({ type }) => !hasPlan || type !== 'plan');
  const hadMore = (known.usage?.outputTokens ?? 0) > (answer.usage?.outputTokens ?? 0);
  return {
    ...answer,
    id: known.id,
    createdAt: known.createdAt,
    parts: [...earlier, ...answer.parts],
    usage: hadMore ? known.usage : answer.usage,
  };
}
