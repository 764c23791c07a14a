/** Names a chat after its first finished exchange, unless somebody has named it. */
import type { ChatRecord, MessageRecord } from '../../../domain/chats/chat-records.ts';
import {
  CHAT_TITLE_SYSTEM_PROMPT,
  chatTitleFrom,
  chatTitlePrompt,
  firstExchange,
  hasAnswer,
  keepsTaskTitle,
} from '../../../domain/chats/chat-title-prompt.ts';
import { messageOf } from '../../../shared/unknown-values.ts';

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
  readonly #options: ChatTitlesOptions;
  /** The chats that are named when a turn of theirs ends well. */
  readonly #watched = new Set<string>();
  /** The chats that were answered before, or whose one attempt has begun. */
  readonly #answered = new Set<string>();
  readonly #naming = new Set<string>();

  constructor(options: ChatTitlesOptions) {
    this.#options = options;
  }

  /** The chat's first request is sent from this computer: it is named when it is answered. */
  watch(chatId: string): void {
    if (!this.#answered.has(chatId)) this.#watched.add(chatId);
  }

  /** To be told of every change of a chat. Nothing waits for the naming that it may begin. */
  onChat({ id, status, deletedAt }: ChatRecord): void {
    if (deletedAt) this.forget(id);
    else if (status === 'running') this.#follow(id);
    else if (status === 'done' && this.#watched.has(id)) void this.#name(id);
  }

  forget(chatId: string): void {
    this.#watched.delete(chatId);
    this.#answered.delete(chatId);
  }

  #follow(chatId: string): void {
    if (this.#watched.has(chatId) || this.#answered.has(chatId)) return;
    const feed = this.#options.localMessages(chatId);
    if (feed) (hasAnswer(feed) ? this.#answered : this.#watched).add(chatId);
  }

  async #name(chatId: string): Promise<void> {
    if (this.#naming.has(chatId)) return;
    this.#naming.add(chatId);
    try {
      const title = await this.#newTitle(chatId);
      if (title !== null) await this.#options.rename(chatId, title);
    } catch (error) {
      this.#options.log(`chat title of ${chatId}: ${messageOf(error)}`);
    } finally {
      this.#naming.delete(chatId);
    }
  }

  /** Null when the chat keeps its title, for now or for good. */
  async #newTitle(chatId: string): Promise<string | null> {
    const exchange = firstExchange(await this.#options.messages(chatId));
    const chat = this.#options.chat(chatId);
    if (!exchange || !chat || chat.deletedAt || !this.#watched.delete(chatId)) return null;
    this.#answered.add(chatId);
    if (!keepsTaskTitle(chat, exchange.firstRequest)) return null;
    const prompt = chatTitlePrompt(exchange);
    const answer = await this.#options.complete(chat, CHAT_TITLE_SYSTEM_PROMPT, prompt);
    const title = chatTitleFrom(answer);
    const current = this.#options.chat(chatId);
    if (!current || current.deletedAt || isRenamed(chat, current)) return null;
    return title === current.title ? null : title;
  }
}

/** Also by somebody who gave the chat the very title that it had. */
function isRenamed(before: ChatRecord, now: ChatRecord): boolean {
  return now.title !== before.title || (now.titleLabel === null && before.titleLabel !== null);
}
