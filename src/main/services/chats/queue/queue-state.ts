/** What the queue of one chat holds, and what may become of it. */
import {
  type MessageQueue,
  moveQueuedItem,
  type QueuedMessage,
} from '../../../../domain/chats/message-queue.ts';
import type { StoredMessage, StoredMessageQueue } from './queue-readers.ts';

export interface QueueState {
  /** In the order in which they leave, with those that are being sent. */
  readonly items: readonly StoredMessage[];
  /** The ids of the messages that are being sent. */
  readonly sending: readonly string[];
  readonly paused: MessageQueue['paused'];
  /** What went wrong, while it pauses the queue. */
  readonly error?: string | undefined;
}

type Items = QueueState['items'];

export const NO_QUEUE: QueueState = { items: [], sending: [], paused: null };
/** Shown where the queue cannot be stored. */
export const WRITE_FAILED = 'queue-profile-write-failed';
export const GOING_ON = { paused: null, error: undefined } as const;
/** Stands before a message that the agent may have got: only the user sends that again. */
export const UNCONFIRMED = { paused: 'error', error: 'agent-prompt-outcome-unknown' } as const;

let made = 0;

/**
 * As it begins after a restart: nothing leaves before the user has seen it. Whether a message that was
 * being sent has arrived isn't known, so it waits again.
 */
export function restartedQueue(queue: StoredMessageQueue): QueueState {
  const { paused, error, sendingId } = queue;
  if (queue.items.length === 0) return NO_QUEUE;
  const items = queue.items.map(item =>
    item.id === sendingId ? { sentAt: item.createdAt, ...item } : item,
  );
  return { items, sending: [], paused: paused ?? 'restart', error };
}

export function storedQueueOf({ items, sending, ...queue }: QueueState): StoredMessageQueue {
  // That it cannot be stored is over by then.
  const { paused, error } = queue.error === WRITE_FAILED ? GOING_ON : queue;
  return { items, paused, error, sendingId: sending[0] };
}

export function waitingMessages({ items, sending }: QueueState): readonly StoredMessage[] {
  return items.filter(({ id }) => !sending.includes(id));
}

export function unconfirmedMessages(queue: QueueState): readonly StoredMessage[] {
  return waitingMessages(queue).filter(({ sentAt }) => sentAt !== undefined);
}

export function queueView(queue: QueueState): MessageQueue {
  const { paused, error } = queue;
  const items = waitingMessages(queue).map(messageView);
  return { items, paused, ...(error !== undefined && { error }) };
}

export function messageView({ payload: _, sentAt: __, ...message }: StoredMessage): QueuedMessage {
  return message;
}

export function withText(queue: QueueState, messageId: string, text: string): Items {
  return withMessage(queue, messageId, message => ({ ...message, text }));
}

export function withHold(queue: QueueState, messageId: string, held: boolean): Items {
  return withMessage(queue, messageId, ({ held: _, ...message }) =>
    held ? { ...message, held } : message,
  );
}

export function withoutMessage(queue: QueueState, messageId: string): QueueState {
  return {
    ...queue,
    items: queue.items.filter(({ id }) => id !== messageId),
    sending: queue.sending.filter(id => id !== messageId),
  };
}

/** Only those that wait change places; the others keep theirs. */
export function withMoved(queue: QueueState, messageId: string, index: number): Items {
  const waiting = waitingMessages(queue);
  const moved = moveQueuedItem(waiting, messageId, index).values();
  return queue.items.map(item => (waiting.includes(item) ? (moved.next().value ?? item) : item));
}

/** Puts a message back where it stood among those that waited. */
export function withRestored(queue: QueueState, message: StoredMessage, index: number): Items {
  const next = waitingMessages(queue)[index];
  const place = next ? queue.items.indexOf(next) : queue.items.length;
  const { held: _, ...restored } = message;
  return queue.items.toSpliced(place, 0, restored);
}

/** From now on the agent may have the message at any time. */
export function withSent(
  queue: QueueState,
  messageId: string,
): Pick<QueueState, 'items' | 'sending'> {
  const sentAt = Date.now();
  return {
    items: withMessage(queue, messageId, message => ({ ...message, sentAt })),
    sending: [...queue.sending, messageId],
  };
}

/** A message that was not sent after all, or perhaps not, waits again, before the others. */
export function withReturned(
  queue: QueueState,
  messageId: string,
  isUnconfirmed = false,
): QueueState {
  const returned = queue.items
    .filter(({ id }) => id === messageId)
    .map(({ sentAt, ...message }) =>
      isUnconfirmed && sentAt !== undefined ? { ...message, sentAt } : message,
    );
  const others = withoutMessage(queue, messageId);
  return { ...others, items: [...returned, ...others.items] };
}

function withMessage(
  { items }: QueueState,
  messageId: string,
  change: (message: StoredMessage) => StoredMessage,
): Items {
  return items.map(item => (item.id === messageId ? change(item) : item));
}

/** For messages and for the receipts of their removal. Unique also among those of earlier runs. */
export function newQueueId(now: number): string {
  made += 1;
  return `q_${now.toString(36)}_${made}`;
}
