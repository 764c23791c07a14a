/** Joins what a session tells with what is stored of the chat: the engine may know less of it. */
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import type { EngineMessage } from '../engine-records.ts';

/**
 * Every stored message that `keeps` names stays where it stood, behind the one that preceded it: those
 * from before the session, which was given them as text, and those that its engine has lost.
 */
export function mergedFeed(
  feed: readonly MessageRecord[],
  stored: readonly MessageRecord[],
  keeps: (message: MessageRecord) => boolean,
): readonly MessageRecord[] {
  const places = new Map(feed.map(({ id }, place) => [id, place]));
  const copies = new Map(feed.map((message, place) => [copyKey(message), place]));
  const merged: MessageRecord[] = [];
  let next = 0;
  for (const message of stored) {
    const place = places.get(message.id) ?? copies.get(copyKey(message));
    if (place === undefined) {
      if (keeps(message)) merged.push(message);
    } else if (place >= next) {
      merged.push(...feed.slice(next, place + 1));
      next = place + 1;
    }
  }
  return [...merged, ...feed.slice(next)];
}

/** A forked session has the messages of its source under new ids, with their old times. */
export function copyKey(message: MessageRecord | EngineMessage): string {
  const created = 'time' in message ? message.time.created : message.createdAt;
  return `${message.role} ${created}`;
}
