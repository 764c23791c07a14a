/** The messages that the user wrote ahead, for every chat of this computer. */
import type { ChatStatus } from '../../../../domain/chats/chat-records.ts';
import {
  EMPTY_QUEUE,
  type MessageQueue,
  type QueuedMessage,
} from '../../../../domain/chats/message-queue.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { ChatQueue, type MessageQueuesOptions } from './chat-queue.ts';
import type { QueuedFile, StoredMessageQueue } from './queue-readers.ts';
import { QueueRemovals } from './queue-removals.ts';
import { restartedQueue } from './queue-state.ts';

export class MessageQueues {
  readonly #options: MessageQueuesOptions;
  readonly #removals = new QueueRemovals();
  readonly #chats = new Map<string, ChatQueue>();
  #isClosed = false;

  constructor(
    options: MessageQueuesOptions,
    stored: ReadonlyMap<string, StoredMessageQueue> = new Map(),
  ) {
    this.#options = options;
    for (const [chatId, queue] of stored) {
      this.#chats.set(
        chatId,
        new ChatQueue(chatId, options, this.#removals, restartedQueue(queue)),
      );
    }
  }

  get(chatId: string): MessageQueue {
    return this.#chats.get(chatId)?.view ?? EMPTY_QUEUE;
  }

  /** Those that have something to show, by their chats. */
  all(): Readonly<Record<string, MessageQueue>> {
    const views = [...this.#chats].map(([chatId, { view }]) => [chatId, view] as const);
    return Object.fromEntries(views.filter(([, { items, paused }]) => items.length > 0 || paused));
  }

  add(
    chatId: string,
    text: string,
    attachments: QueuedMessage['attachments'],
    payload: readonly QueuedFile[],
  ): QueuedMessage {
    return this.#of(chatId).add({ text, attachments, payload });
  }

  edit(chatId: string, messageId: string, text: string): void {
    this.#of(chatId).edit(messageId, text);
  }

  /** A held message, and what comes after it, waits until the user has finished editing. */
  hold(chatId: string, messageId: string, held: boolean): void {
    this.#of(chatId).hold(messageId, held);
  }

  /** Gives the receipt with which the removal can be undone; null where nothing waited. */
  remove(chatId: string, messageId: string): string | null {
    return this.#of(chatId).remove(messageId);
  }

  undoRemoval(chatId: string, messageId: string, receiptId: string): void {
    this.#of(chatId).undoRemoval(messageId, receiptId);
  }

  move(chatId: string, messageId: string, index: number): void {
    this.#of(chatId).move(messageId, index);
  }

  clear(chatId: string): void {
    this.#of(chatId).clear();
  }

  /** Asks the agent about the messages that may have reached it, and drops those that have. */
  async checkUnconfirmed(chatId: string): Promise<void> {
    await this.#of(chatId).checkUnconfirmed();
  }

  /** The user lets a paused queue go on. */
  resume(chatId: string): void {
    this.#of(chatId).resume();
  }

  /** To be told after the user sent a message of the chat by hand, which also ends a pause. */
  manualSend(chatId: string): void {
    this.#chats.get(chatId)?.manualSend();
  }

  /** Stops what the agent does and sends this message before all others. */
  async sendNow(chatId: string, messageId: string): Promise<void> {
    await this.#of(chatId).sendNow(messageId);
  }

  /** To be told of every status that a chat passes through; null once it is deleted. */
  statusChanged(chatId: string, status: ChatStatus | null): void {
    if (!this.#isClosed) this.#of(chatId).statusChanged(status);
  }

  /** The chat is gone, and what was stored of its queue with it. */
  forget(chatId: string): void {
    this.#chats.get(chatId)?.forget();
  }

  /** What is stored stays for the next start. */
  dispose(): void {
    this.#isClosed = true;
    for (const chat of this.#chats.values()) chat.close();
    this.#chats.clear();
  }

  #of(chatId: string): ChatQueue {
    if (this.#isClosed) throw new VerdalError('application-closing');
    const known = this.#chats.get(chatId);
    if (known) return known;
    const chat = new ChatQueue(chatId, this.#options, this.#removals);
    this.#chats.set(chatId, chat);
    return chat;
  }
}
