/** Which chats the window has made itself, and how far the host is known to have come with them. */
import type { ChatRecord, UserMessage } from '../../../domain/chats/chat-records.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';

/** A start that is not settled. Asked again with the same values, the host makes nothing twice. */
export interface ChatStartIntent {
  readonly settings: TaskSettings;
  /** The first message, as the feed shows it. */
  readonly shown: UserMessage;
  /** Uncertain: the request has left, and nobody knows what became of it. */
  phase: 'creating' | 'uncertain' | 'reconciling';
  /** What the host has last told of the chat. */
  seen?: ChatRecord;
}

export class ProvisionalChats {
  /** Draft: no request to start it has reached the host. */
  readonly #states = new Map<string, 'draft' | 'submitted'>();
  readonly #intents = new Map<string, ChatStartIntent>();

  has(chatId: string): boolean {
    return this.#states.has(chatId);
  }

  stateOf(chatId: string): 'draft' | 'submitted' | undefined {
    return this.#states.get(chatId);
  }

  setState(chatId: string, state: 'draft' | 'submitted'): void {
    this.#states.set(chatId, state);
  }

  intentOf(chatId: string): ChatStartIntent | undefined {
    return this.#intents.get(chatId);
  }

  withIntent(): readonly string[] {
    return [...this.#intents.keys()];
  }

  prepare(chatId: string, settings: TaskSettings, shown: UserMessage): ChatStartIntent {
    const intent: ChatStartIntent = { settings, shown, phase: 'creating' };
    this.#intents.set(chatId, intent);
    return intent;
  }

  /** Nobody will ask for that start again. A chat that the host has shown is the host's now. */
  discard(chatId: string, intent: ChatStartIntent): void {
    if (this.#intents.get(chatId) !== intent) return;
    this.#intents.delete(chatId);
    if (intent.seen) this.#states.delete(chatId);
  }

  /** That the host has the chat doesn't say that it has the first message. */
  observe(chat: ChatRecord): void {
    const intent = this.#intents.get(chat.id);
    if (intent) intent.seen = chat;
    else this.#states.delete(chat.id);
  }

  delete(chatId: string): void {
    this.#states.delete(chatId);
    this.#intents.delete(chatId);
  }
}
