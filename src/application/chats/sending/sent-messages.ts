/** Messages that a feed shows from the moment they are sent, until the host's own record is there. */
import type { MessageRecord, UserMessage } from '../../../domain/chats/chat-records.ts';
import { isUserText } from '../../../domain/chats/message-history.ts';
import type { Draft } from '../draft-store.ts';

export interface SentEntry {
  readonly message: UserMessage;
  /** The messages that can't be its record: they were there before it, or stand for another one. */
  readonly known: ReadonlySet<string>;
}

/** No record of the host has such an id. */
export function sentMessage({ text, attachments }: Draft): UserMessage {
  const createdAt = Date.now();
  const random = Math.random().toString(36).slice(2, 8).padEnd(6, '0');
  return { id: `sent_${createdAt}_${random}`, role: 'user', createdAt, text, attachments };
}

export function isSentMessageId(id: string): boolean {
  return id.startsWith('sent_');
}

/** Those that the history doesn't hold yet. One record stands for one message at most. */
export function pruneSentMessages(
  history: readonly MessageRecord[],
  entries: readonly SentEntry[],
): readonly SentEntry[] {
  if (entries.length === 0) return entries;
  const candidates = history.filter(isUserText);
  const taken = new Set<string>();
  const waiting = entries.filter(entry => {
    const record = candidates.find(one => !taken.has(one.id) && isRecordOf(entry, one));
    if (record) taken.add(record.id);
    return !record;
  });
  if (taken.size === 0) return entries;
  return waiting.map(({ message, known }) => ({ message, known: new Set([...known, ...taken]) }));
}

/** The host leaves out files that it no longer knows. */
function isRecordOf({ message, known }: SentEntry, record: UserMessage): boolean {
  return (
    !known.has(record.id) &&
    record.text === message.text &&
    record.attachments.length <= message.attachments.length
  );
}
