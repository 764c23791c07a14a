/**
 * Reads stored queues as far as they can be read. `preserve` is called when something had to be left
 * out, so that a copy of the whole can be kept.
 */
import { isAbsolute } from 'node:path';
import {
  type MessageQueue,
  QUEUE_MAX,
  QUEUED_TEXT_MAX,
  type QueuedMessage,
  type QueuePause,
} from '../../../../domain/chats/message-queue.ts';
import type { AttachmentRef } from '../../../../shared/attachments.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RegisteredAttachment } from '../../attachments/attachment-registry.ts';

const PAUSES: readonly QueuePause[] = ['stopped', 'error', 'restart'];
const ERROR_MAX = 2000;

export interface StoredMessageQueue extends Pick<MessageQueue, 'paused'> {
  readonly items: readonly StoredMessage[];
  readonly error?: string | undefined;
  /** The message that was being sent. */
  readonly sendingId?: string | undefined;
}

/** A waiting message with the files that go with it; pages never learn where these lie. */
export interface StoredMessage extends QueuedMessage {
  readonly payload: readonly QueuedFile[];
  /** When it was last on its way. Nobody knows whether one that waits with this has arrived. */
  readonly sentAt?: number;
}

export type QueuedFile = AttachmentRef &
  Pick<RegisteredAttachment, 'path'> &
  Partial<Pick<RegisteredAttachment, 'identity' | 'place'>>;

export function storedFile(value: unknown): QueuedFile | null {
  if (!isRecord(value)) return null;
  const { id, name, kind, size, path, identity, place, preview } = value;
  if (typeof id !== 'string' || typeof name !== 'string' || typeof size !== 'number') return null;
  if (kind !== 'file' && kind !== 'image') return null;
  if (typeof path !== 'string' || !isAbsolute(path)) return null;
  return {
    id,
    name,
    kind,
    size,
    path,
    ...(typeof identity === 'string' && { identity }),
    ...(typeof place === 'string' && { place }),
    ...(typeof preview === 'string' && { preview }),
  };
}

export function storedMessage(value: unknown, preserve = () => {}): StoredMessage | null {
  if (!isRecord(value)) return null;
  const { id, text, createdAt, payload, attachments, sentAt } = value;
  if (typeof id !== 'string' || typeof createdAt !== 'number') return null;
  if (typeof text !== 'string' || text.length > QUEUED_TEXT_MAX) return null;
  const files = listOf(payload)
    .map(storedFile)
    .filter(file => file !== null);
  // Without a payload nothing tells where the attached files lie.
  const named = payload === undefined ? attachments : payload;
  const isWhole = Array.isArray(named) ? named.length === files.length : named === undefined;
  if (!isWhole) preserve();
  if (text.trim() === '' && files.length === 0) return null;
  return {
    id,
    text,
    attachments: files.map(attachmentOf),
    createdAt,
    payload: files,
    ...(typeof sentAt === 'number' && { sentAt }),
  };
}

export function storedQueue(value: unknown, preserve = () => {}): StoredMessageQueue | null {
  if (!isRecord(value) || !Array.isArray(value.items)) return null;
  const { items: entries, paused, sendingId, error } = value;
  const items = listOf(entries)
    .slice(0, QUEUE_MAX)
    .map(entry => storedMessage(entry, preserve))
    .filter(message => message !== null);
  if (items.length < entries.length) preserve();
  if (items.length === 0) return null;
  return {
    items,
    paused: PAUSES.find(pause => pause === paused) ?? null,
    sendingId: items.find(({ id }) => id === sendingId)?.id,
    error: typeof error === 'string' ? error.slice(0, ERROR_MAX) : undefined,
  };
}

/** The queues that earlier versions kept together. */
export function storedQueues(
  value: unknown,
  preserve = () => {},
): ReadonlyMap<string, StoredMessageQueue> {
  const queues = new Map<string, StoredMessageQueue>();
  if (!isRecord(value)) preserve();
  else {
    for (const [chatId, entry] of Object.entries(value)) {
      const queue = storedQueue(entry, preserve);
      if (queue) queues.set(chatId, queue);
      else preserve();
    }
  }
  return queues;
}

function attachmentOf({ path: _, identity: __, place: ___, ...shown }: QueuedFile): AttachmentRef {
  return shown;
}

function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}
