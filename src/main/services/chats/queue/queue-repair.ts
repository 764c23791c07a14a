import { QUEUE_MAX, QUEUED_TEXT_MAX } from '../../../../domain/chats/message-queue.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import {
  type QueuedFile,
  type StoredMessage,
  type StoredMessageQueue,
  storedFile,
  storedQueue,
} from './queue-readers.ts';

type Entry = Readonly<Record<string, unknown>>;

/**
 * Joins what a damaged queue still tells with the older copy of the same queue. `current` is what can
 * be read of it alone. The damaged one is newer: it says which messages still wait, and in what order.
 */
export function repairStoredQueue(
  raw: unknown,
  current: StoredMessageQueue | undefined,
  older: StoredMessageQueue,
): StoredMessageQueue {
  if (!isRecord(raw) || !Array.isArray(raw.items)) return current ?? older;
  const olderMessages = new Map<unknown, StoredMessage>(older.items.map(item => [item.id, item]));
  const entries = raw.items.filter(isRecord).slice(0, QUEUE_MAX);
  const isRecognised = ({ id, createdAt }: Entry) =>
    typeof id === 'string' && (typeof createdAt === 'number' || olderMessages.has(id));
  if (raw.items.length > 0 && !entries.some(isRecognised)) return current ?? older;
  const items = entries.map(entry => repairedMessage(entry, olderMessages.get(entry.id)));
  return storedQueue({ ...raw, items }) ?? { items: [], paused: current?.paused ?? null };
}

function repairedMessage(entry: Entry, older: StoredMessage | undefined): Entry {
  const { text, createdAt, payload, attachments, sentAt } = entry;
  const files = [payload, attachments].find(Array.isArray) ?? [];
  const hasText = typeof text === 'string' && text.length <= QUEUED_TEXT_MAX;
  return {
    id: entry.id,
    text: hasText ? text : older?.text,
    createdAt: typeof createdAt === 'number' ? createdAt : older?.createdAt,
    payload: files.flatMap(file => repairedFile(file, older) ?? []),
    sentAt,
  };
}

function repairedFile(file: unknown, older: StoredMessage | undefined): QueuedFile | undefined {
  const whole = storedFile(file);
  if (whole || !isRecord(file)) return whole ?? undefined;
  return older?.payload.find(({ id }) => id === file.id);
}
