/** The messages that wait until the agent of a chat has finished its turn. */
import type { MessageAttachment } from './chat-records.ts';
import { MESSAGE_TEXT_MAX } from './message-limits.ts';

export const QUEUE_MAX = 50;
export const QUEUED_TEXT_MAX = MESSAGE_TEXT_MAX;

/** What a queue waits for: the user has to let it go on. */
export type QueuePause = 'stopped' | 'error' | 'restart';

export interface MessageQueue {
  /** Without those that are just being sent. */
  readonly items: readonly QueuedMessage[];
  readonly paused: QueuePause | null;
  /** What stopped the queue, while it is paused by a failure. */
  readonly error?: string;
}

export interface QueuedMessage {
  readonly id: string;
  readonly text: string;
  readonly attachments: readonly MessageAttachment[];
  readonly createdAt: number;
  /** While the user edits it. */
  readonly held?: boolean;
}

export const EMPTY_QUEUE: MessageQueue = { items: [], paused: null };

/** An index past the end, or one that is no number, means the end. */
export function moveQueuedItem<Item extends Pick<QueuedMessage, 'id'>>(
  items: readonly Item[],
  id: string,
  index: number,
): readonly Item[] {
  const moved = items.find(item => item.id === id);
  if (!moved) return items;
  const others = items.filter(item => item !== moved);
  const place = Number.isFinite(index) ? Math.max(0, Math.trunc(index)) : others.length;
  return others.toSpliced(place, 0, moved);
}
