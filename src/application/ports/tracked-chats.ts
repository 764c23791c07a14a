/** The most chats whose messages are read again after a lost connection. */
export const RESYNC_CHATS = 20;

export interface ReadChat {
  /** Grows with every change that was told of its messages. */
  revision: number;
}

/** What a window has seen of chats, and so has to see anew when events were lost. */
export class TrackedChats {
  /** The chats whose messages were read last; the newest stand at the end. */
  readonly #read = new Map<string, ReadChat>();
  readonly withQueue = new Set<string>();

  get read(): ReadonlyMap<string, ReadChat> {
    return this.#read;
  }

  messagesRead(chatId: string): void {
    const chat = this.#read.get(chatId) ?? { revision: 0 };
    this.#read.delete(chatId);
    this.#read.set(chatId, chat);
    const [oldest] = this.#read.keys();
    if (this.#read.size > RESYNC_CHATS && oldest !== undefined) this.#read.delete(oldest);
  }

  messagesChanged(chatId: string): void {
    const chat = this.#read.get(chatId);
    if (chat) chat.revision++;
  }

  queueIs(chatId: string, waits: boolean): void {
    if (waits) this.withQueue.add(chatId);
    else this.withQueue.delete(chatId);
  }

  removed(chatId: string): void {
    this.#read.delete(chatId);
    this.withQueue.delete(chatId);
  }
}
