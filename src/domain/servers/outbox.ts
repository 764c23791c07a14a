/** The queue that a managed server keeps for the messages of a chat, as both sides speak of it. */
import { z } from 'zod';
import { MESSAGE_ATTACHMENTS_MAX } from '../../shared/attachments.ts';
import { MESSAGE_TEXT_MAX } from '../chats/message-limits.ts';
import type { MessageQueue, QueuedMessage } from '../chats/message-queue.ts';
import { transferIdSchema } from './transfer-manifest.ts';

/** Of all files of one message. */
export const OUTBOX_FILES_BYTES_MAX = 20 * 1024 * 1024;
export const OUTBOX_ITEMS_MAX = 50;
const OUTCOME_UNKNOWN = 'remote-outbox-delivery-outcome-unknown';

export const outboxIdSchema = transferIdSchema;
/** Grows with every control; an older one that comes late is void. */
export const controlRevisionSchema = z.int().min(0);

/** Others of its fields stay with it. */
export const outboxItemSchema = z.looseObject({
  id: outboxIdSchema,
  environmentId: outboxIdSchema,
  generation: z.int().min(1),
  sessionId: outboxIdSchema,
  /** By which a repeated request is recognised. */
  requestId: outboxIdSchema.optional(),
  text: z.string().max(MESSAGE_TEXT_MAX),
  createdAt: z.number().min(0),
  /** "intent": being given to the engine. "unknown": nobody knows whether the engine has got it. */
  state: z.enum(['queued', 'intent', 'accepted', 'running', 'unknown', 'done', 'cancelled']),
  /** While the user edits it. */
  held: z.boolean(),
  files: z
    .array(
      z.strictObject({
        filename: z.string().max(1000),
        mime: z.string().max(200),
        bytes: z.int().min(0).max(OUTBOX_FILES_BYTES_MAX),
      }),
    )
    .max(MESSAGE_ATTACHMENTS_MAX)
    .default([]),
});
export type OutboxItem = z.infer<typeof outboxItemSchema>;

export const outboxSchema = z.strictObject({
  items: z.array(outboxItemSchema).max(OUTBOX_ITEMS_MAX),
  paused: z.boolean(),
  controlRevision: controlRevisionSchema,
});
export type Outbox = z.infer<typeof outboxSchema>;

/** Whether the item is still to be answered by the agent. */
export function isLiveItem({ state }: Pick<OutboxItem, 'state'>): boolean {
  return state !== 'done' && state !== 'cancelled';
}

/** What a server is about to do: begin with a message, or with one that its engine has just got. */
export type NextWork = 'none' | 'waiting' | 'given';

export function nextWorkOf({ items, paused }: Outbox): NextWork {
  if (items.some(({ state }) => state === 'intent' || state === 'accepted')) return 'given';
  const isWaiting = !paused && items.some(({ state, held }) => state === 'queued' && !held);
  return isWaiting ? 'waiting' : 'none';
}

/** As every other queue of a chat is shown. */
export function queueOf({ items, paused }: Outbox): MessageQueue {
  const queued = items.filter(({ state }) => state === 'queued').map(queuedMessageOf);
  if (items.some(({ state }) => state === 'unknown' || state === 'intent')) {
    return { items: queued, paused: 'error', error: OUTCOME_UNKNOWN };
  }
  return { items: queued, paused: paused ? 'stopped' : null };
}

export function queuedMessageOf({ id, text, createdAt, held, files }: OutboxItem): QueuedMessage {
  const attachments = files.map(({ filename, mime, bytes }, index) => ({
    id: `${id}:${index}`,
    name: filename,
    kind: mime.startsWith('image/') ? ('image' as const) : ('file' as const),
    size: bytes,
  }));
  return { id, text, createdAt, held, attachments };
}
