/** The messages that the user wrote ahead, for all chats of this computer. */
import type { ChatStatus } from '../../../domain/chat-records.ts';
import type { MessageQueue, QueuedMessage } from '../../../domain/message-queue.ts';
import type { AttachmentRef } from '../../../shared/attachments.ts';
import type { RegisteredAttachment } from '../attachments/attachment-registry.ts';
import type { StoredMessage, StoredMessageQueue } from './stored-queues.ts';

export interface MessageQueuesOptions {
  /** Ends when the agent has taken the message. False: the chat was stopped before that. */
  readonly send: (chatId: string, message: StoredMessage) => Promise<boolean>;
  readonly stop: (chatId: string) => Promise<void>;
  /** Null for a chat that is gone or deleted. */
  readonly status: (chatId: string) => ChatStatus | null;
  /** Null: nothing waits any more. */
  readonly persist: (chatId: string, queue: StoredMessageQueue | null) => void;
  readonly changed: (chatId: string, queue: MessageQueue) => void;
}

export class MessageQueues {
  constructor(
    _options: MessageQueuesOptions,
    _stored: ReadonlyMap<string, StoredMessageQueue> = new Map(),
  ) {}

  get(_chatId: string): MessageQueue {
    throw new Error('not built yet');
  }

  all(): Readonly<Record<string, MessageQueue>> {
    throw new Error('not built yet');
  }

  add(
    _chatId: string,
    _text: string,
    _attachments: readonly AttachmentRef[],
    _payload: readonly RegisteredAttachment[],
  ): QueuedMessage {
    throw new Error('not built yet');
  }

  edit(_chatId: string, _messageId: string, _text: string): void {
    throw new Error('not built yet');
  }

  hold(_chatId: string, _messageId: string, _held: boolean): void {
    throw new Error('not built yet');
  }

  /** Gives the receipt with which the removal can be undone; null where there is nothing to undo. */
  remove(_chatId: string, _messageId: string): string | null {
    throw new Error('not built yet');
  }

  undoRemoval(_chatId: string, _messageId: string, _receiptId: string): void {
    throw new Error('not built yet');
  }

  move(_chatId: string, _messageId: string, _index: number): void {
    throw new Error('not built yet');
  }

  clear(_chatId: string): void {
    throw new Error('not built yet');
  }

  resume(_chatId: string): void {
    throw new Error('not built yet');
  }

  /** After the user sent a message of the chat by hand. Never fails. */
  manualSend(_chatId: string): void {
    throw new Error('not built yet');
  }

  /** Stops what the agent does, and sends this message next. */
  sendNow(_chatId: string, _messageId: string): Promise<void> {
    throw new Error('not built yet');
  }

  /** To be told of every status that a chat passes through; null once it is deleted. */
  statusChanged(_chatId: string, _status: ChatStatus | null): void {
    throw new Error('not built yet');
  }

  /** The chat is gone, and what was stored of its queue with it. */
  forget(_chatId: string): void {
    throw new Error('not built yet');
  }

  dispose(): void {
    throw new Error('not built yet');
  }
}
