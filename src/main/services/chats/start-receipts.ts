/** What is kept of each start of a chat, so that a request that comes again finds its outcome. */
import { z } from 'zod';
import { chatIdForRequest } from '../../../domain/chats/chat-ids.ts';
import type { UserMessage } from '../../../domain/chats/chat-records.ts';
import { readProfileSetting, saveProfileSetting } from '../store/profile-settings.ts';
import type { Store } from '../store/store.ts';

const RECEIPT_PREFIX = 'chatStart:';
const RECEIPT_TTL_MS = 30 * 24 * 60 * 60 * 1000;

const userMessage: z.ZodType<UserMessage> = z.object({
  id: z.string(),
  role: z.literal('user'),
  createdAt: z.number(),
  text: z.string(),
  attachments: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      kind: z.enum(['file', 'image']),
      size: z.number(),
    }),
  ),
});

const chatStartReceipt = z.object({
  /** Tells another request with the same id apart. */
  digest: z.string(),
  /** A phase that this version doesn't know must not lead to a second message either. */
  phase: z
    .enum(['creating', 'sending', 'accepted', 'unknown', 'failed', 'cancelled'])
    .catch('unknown'),
  /** The first message, until the agent shows it or surely never got it. */
  message: userMessage.optional().catch(undefined),
  chatId: z.string().optional(),
  cancellation: z.enum(['stop', 'remove', 'purge']).optional().catch(undefined),
  /** When it was written; earlier versions didn't tell. */
  at: z.number().optional(),
});

export type ChatStartReceipt = z.infer<typeof chatStartReceipt>;
export type StartPhase = ChatStartReceipt['phase'];
/** How a start was called off while it was under way. */
export type StartCancellation = NonNullable<ChatStartReceipt['cancellation']>;

export class StartReceipts {
  readonly #store: Store;
  /** Changes of one chat's messages come in bursts, and each asks for the receipt. */
  #latest: { readonly requestId: string; readonly receipt: ChatStartReceipt | null } | null = null;

  constructor(store: Store) {
    this.#store = store;
  }

  read(requestId: string): ChatStartReceipt | null {
    if (chatIdForRequest(requestId) === null) return null;
    if (this.#latest?.requestId === requestId) return this.#latest.receipt;
    const receipt = this.#load(requestId);
    this.#latest = { requestId, receipt };
    return receipt;
  }

  write(requestId: string, receipt: Omit<ChatStartReceipt, 'at'>): void {
    this.#save(requestId, { ...receipt, at: Date.now() });
  }

  /** Reading lets go of what is no longer needed. */
  sweep(): void {
    for (const key of this.#store.settingKeys(RECEIPT_PREFIX)) {
      this.#load(key.slice(RECEIPT_PREFIX.length));
    }
  }

  #load(requestId: string): ChatStartReceipt | null {
    const key = RECEIPT_PREFIX + requestId;
    const stored = chatStartReceipt.safeParse(readProfileSetting(this.#store, key, null)).data;
    if (!stored) return null;
    const at = stored.at ?? assumedTime(stored);
    const { message, ...settled } = stored;
    const isOver = stored.phase === 'cancelled' || stored.phase === 'failed';
    // The message then stands nowhere else in its chat.
    const isNeeded = message !== undefined && !isOver && this.#store.getChat(requestId) !== null;
    const isExpired = !isNeeded && Date.now() - at > RECEIPT_TTL_MS;
    if (isExpired && !mayHaveSent(stored.phase)) {
      this.#store.deleteSetting(key);
      return null;
    }
    const isMessageOver = message !== undefined && (isExpired || isOver);
    if (stored.at !== undefined && !isMessageOver) return stored;
    const receipt = { ...(isMessageOver ? settled : stored), at };
    this.#save(requestId, receipt);
    return receipt;
  }

  #save(requestId: string, receipt: ChatStartReceipt): void {
    this.#latest = null;
    saveProfileSetting(this.#store, RECEIPT_PREFIX + requestId, receipt);
  }
}

/** Its receipt is never forgotten: the message would be sent a second time. */
export function mayHaveSent(phase: StartPhase): boolean {
  return phase === 'sending' || phase === 'unknown';
}

function assumedTime({ phase, message }: ChatStartReceipt): number {
  const now = Date.now();
  return mayHaveSent(phase) && message ? Math.min(message.createdAt, now) : now;
}
