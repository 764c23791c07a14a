/** Names a chat after its first finished exchange, unless somebody has named it. */
import type { ChatRecord, MessageRecord } from '../../../domain/chat-records.ts';

export interface ChatTitlesOptions {
  readonly chat: (chatId: string) => ChatRecord | null;
  /** The feed as whoever runs the chat knows it. */
  readonly messages: (
    chatId: string,
  ) => readonly MessageRecord[] | Promise<readonly MessageRecord[]>;
  /** The stored feed of a chat of this computer; null for one on a server. */
  readonly localMessages: (chatId: string) => readonly MessageRecord[] | null;
  /** Asks a model; `titleCompletion` makes it. */
  readonly complete: (chat: ChatRecord, system: string, user: string) => Promise<string>;
  readonly rename: (chatId: string, title: string) => void | Promise<void>;
  readonly log: (line: string) => void;
}

export class ChatTitles {
  constructor(_options: ChatTitlesOptions) {}

  /** The chat's first request is sent from this computer: it is named when it is answered. */
  watch(_chatId: string): void {
    throw new Error('not built yet');
  }

  /** To be told of every change of a chat. Nothing waits for the naming that it may begin. */
  onChat(_chat: ChatRecord): void {
    throw new Error('not built yet');
  }

  forget(_chatId: string): void {
    throw new Error('not built yet');
  }
}
