/**
 * Stands between an agent that streams and the store: a long answer changes with every word, and is
 * written as a whole each time. Its newest version waits here for the next checkpoint instead.
 */
import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../domain/chats/message-parts.ts';

/** In UTF-16 units. Shorter answers are cheap enough to be written at once. */
const MIN_STREAM_CHARS = 64 * 1024;
const CHECKPOINT_MS = 125;
const CHECKPOINT_RETRY_MS = 1000;
/** Answers of several megabytes take long to write: they get no more than a tenth of the time. */
const REST_PER_WRITING = 9;

export class StreamMessageWrites {
  readonly #write: (chatId: string, message: MessageRecord) => void;
  readonly #report: (error: unknown) => void;
  /** By chat and message, in the order in which the messages came. */
  readonly #pending = new Map<string, Map<string, MessageRecord>>();
  #restMs = 0;
  /** Runs whenever something is pending. */
  #timer: NodeJS.Timeout | undefined;

  /** `report` hears of the writes that fail at a checkpoint; they are tried again. */
  constructor(
    write: (chatId: string, message: MessageRecord) => void,
    report: (error: unknown) => void,
  ) {
    this.#write = write;
    this.#report = report;
  }

  /** `coalesce`: a newer version of the message will follow soon. */
  put(chatId: string, message: MessageRecord, coalesce: boolean): void {
    const pending = this.#pending.get(chatId);
    if (coalesce && isLong(message)) {
      if (pending) pending.set(message.id, message);
      else this.#pending.set(chatId, new Map([[message.id, message]]));
      this.#schedule(Math.max(CHECKPOINT_MS, this.#restMs));
      return;
    }
    // Should the write fail, the next checkpoint must not bring back the older version.
    if (pending?.has(message.id)) pending.set(message.id, message);
    this.#write(chatId, message);
    pending?.delete(message.id);
    if (pending?.size === 0) this.discard(chatId);
  }

  /** Writes what the chat has pending. What could not be written stays. */
  flush(chatId: string): void {
    const pending = this.#pending.get(chatId);
    if (!pending) return;
    for (const [id, message] of pending) {
      this.#write(chatId, message);
      pending.delete(id);
    }
    this.discard(chatId);
  }

  /** Drops what the chat has pending, unwritten. */
  discard(chatId: string): void {
    this.#pending.delete(chatId);
    if (this.#pending.size === 0) this.clear();
  }

  clear(): void {
    this.#pending.clear();
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  #schedule(delay: number): void {
    this.#timer ??= setTimeout(() => this.#checkpoint(), delay).unref();
  }

  #checkpoint(): void {
    this.#timer = undefined;
    const begun = performance.now();
    for (const chatId of [...this.#pending.keys()]) {
      try {
        this.flush(chatId);
      } catch (error) {
        this.#report(error);
      }
    }
    this.#restMs = (performance.now() - begun) * REST_PER_WRITING;
    if (this.#pending.size > 0) this.#schedule(CHECKPOINT_RETRY_MS);
  }
}

/** Whether the answer costs too much to be written with every word. */
function isLong(message: MessageRecord): boolean {
  if (message.role !== 'assistant') return false;
  let length = 0;
  for (const part of message.parts) length += lengthOf(part);
  return length >= MIN_STREAM_CHARS;
}

function lengthOf(part: MessagePart): number {
  if (part.type === 'text' || part.type === 'reasoning') return part.markdown.length;
  if (part.type !== 'tool') return 0;
  const { output = '', diff = '', images = [] } = part.details;
  return images.reduce((length, image) => length + image.length, output.length + diff.length);
}
