import type { MessageAttachment } from './chat-records.ts';

/** The messages that wait until the agent of a chat has finished its turn. */
export interface MessageQueue {
  readonly items: readonly QueuedMessage[];
  readonly paused: null | 'stopped' | 'error' | 'restart';
  /** What stopped the queue, while it is paused by a failure. */
  readonly error?: string;
}

export interface QueuedMessage {
  readonly id: string;
  readonly text: string;
  readonly attachments: readonly MessageAttachment[];
  readonly createdAt: number;
  readonly held?: boolean;
}

export const EMPTY_QUEUE: MessageQueue = { items: [], paused: null };
