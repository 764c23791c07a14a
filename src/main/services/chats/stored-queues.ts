/** How the queue of a chat outlives the application: one settings row for each chat. */
import type { MessageQueue, QueuedMessage } from '../../../domain/message-queue.ts';
import type { RegisteredAttachment } from '../attachments/attachment-registry.ts';
import type { Store } from '../store/store.ts';

/** A waiting message with the files that go with it; pages never see where these lie. */
export interface StoredMessage extends QueuedMessage {
  readonly payload: readonly RegisteredAttachment[];
}

export interface StoredMessageQueue extends Pick<MessageQueue, 'paused'> {
  readonly items: readonly StoredMessage[];
  readonly error?: string | undefined;
  /** The message that is just being sent. */
  readonly sendingId?: string | undefined;
}

/** For `persist` of the queues. */
export function saveStoredQueue(
  _store: Store,
  _chatId: string,
  _queue: StoredMessageQueue | null,
): void {
  throw new Error('not built yet');
}

/** The queues of the chats that are still there. */
export function loadStoredQueues(_store: Store): ReadonlyMap<string, StoredMessageQueue> {
  throw new Error('not built yet');
}
