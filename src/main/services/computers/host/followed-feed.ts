/** Keeps a controlling computer up to date with the one chat that it shows. */
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { PushTimer, type WhenClear } from './push-timer.ts';

const BATCH_MS = 80;
const WAITING_MAX = 2000;

type FeedEvent =
  | { readonly type: 'message'; readonly chat_id: string; readonly message: MessageRecord }
  /** The chat has to be read anew. */
  | { readonly type: 'stale'; readonly chat_id: string };

export interface FollowedFeedOptions {
  readonly whenClear: WhenClear;
  readonly send: (event: FeedEvent) => void;
  /** Whether the chat may still be shown there. */
  readonly isShown: (chatId: string) => boolean;
}

export class FollowedFeed {
  readonly #options: FollowedFeedOptions;
  readonly #timer: PushTimer;
  /** By id, in the order in which they first changed. */
  readonly #waiting = new Map<string, MessageRecord>();
  #chatId: string | null = null;
  #isStale = false;

  constructor(options: FollowedFeedOptions) {
    this.#options = options;
    this.#timer = new PushTimer(BATCH_MS, options.whenClear, () => this.#flush());
  }

  get chatId(): string | null {
    return this.#chatId;
  }

  follow(chatId: string | null): void {
    if (chatId === this.#chatId) return;
    this.#chatId = chatId;
    this.#forget();
    this.#timer.stop();
  }

  update(message: MessageRecord): void {
    if (!this.#isStale) this.#waiting.set(message.id, message);
    if (this.#waiting.size > WAITING_MAX) this.reset();
    this.#timer.start();
  }

  reset(): void {
    this.#waiting.clear();
    this.#isStale = true;
    this.#timer.start();
  }

  #flush(): void {
    const { send, isShown } = this.#options;
    const messages = [...this.#waiting.values()];
    const isStale = this.#isStale;
    const chat_id = this.#chatId;
    this.#forget();
    if (chat_id === null || !isShown(chat_id)) return;
    if (isStale) send({ type: 'stale', chat_id });
    else for (const message of messages) send({ type: 'message', chat_id, message });
  }

  #forget(): void {
    this.#waiting.clear();
    this.#isStale = false;
  }
}
