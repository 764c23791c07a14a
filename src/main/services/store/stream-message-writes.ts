/**
 * Stands between an agent that streams and the store: a long answer changes with every word, and is
 * written as a whole each time. Its newest version waits here for the next checkpoint instead.
 */
import type { MessageRecord } from '../../../domain/chat-records.ts';

/** Of one text, in UTF-16 units. Shorter answers are cheap enough to be written at once. */
const MIN_STREAM_CHARS = 64 * 1024;
const CHECKPOINT_MS = 125;
const CHECKPOINT_RETRY_MS = 1000;

export class StreamMessageWrites {
  readonly #write: (chatId: string, message: MessageRecord) => void;
  readonly #report: (error: unknown) => void;
  /** By chat and message, in the order in which the messages came. */
  readonly #pending = new Map<string, Map<string, MessageRecord>>();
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
      this.#schedule(CHECKPOINT_MS);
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
    for (const chatId of [...this.#pending.keys()]) {
      try {
        this.flush(chatId);
      } catch (error) {
        this.#report(error);
      }
    }
    if (this.#pending.size > 0) this.#schedule(CHECKPOINT_RETRY_MS);
  }
}

function isLong(message: MessageRecord): boolean {
  return (
    message.role === 'assistant' &&
    message.parts.some(
      part =>
        (part.type === 'text' || part.type === 'reasoning') &&
        part.markdown.length >= MIN_STREAM_CHARS,
    )
  );
}
