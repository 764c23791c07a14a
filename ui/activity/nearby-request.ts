import { userTurns } from '../../src/application/chats/chat-feed.ts';
import type { MessageRecord, UserMessage } from '../../src/domain/chats/chat-records.ts';
import { messageElement } from '../chats/scroll-to-message.ts';

/** A request so near to the feed's top is the one that is read. */
const TOP_ZONE_PX = 4;

/** The user's request above what is read, or the next one after it. */
export function nearbyRequest(
  messages: readonly MessageRecord[],
  feed: HTMLElement,
  above: boolean,
): UserMessage | undefined {
  const top = feed.getBoundingClientRect().top;
  // Far from the screen a message has no element, but its neighbours tell on which side it is.
  const lastAbove = (limit: number) =>
    messages.findLastIndex(({ id }) => {
      const element = messageElement(id);
      return element !== null && element.getBoundingClientRect().top - top < limit;
    });
  const turns = new Set<MessageRecord>(userTurns(messages));
  const isTurn = (message: MessageRecord): message is UserMessage => turns.has(message);
  return above
    ? messages.slice(0, lastAbove(-TOP_ZONE_PX) + 1).findLast(isTurn)
    : messages.slice(lastAbove(TOP_ZONE_PX + 1) + 1).find(isTurn);
}
