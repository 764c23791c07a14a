/** Shows the first message of a new chat until the agent's own copy of it is there. */
import { isBlankUserMessage } from '../../../application/rules/chat-history.ts';
import type { MessageRecord, UserMessage } from '../../../domain/chat-records.ts';
import type { StartReceipts } from './start-receipts.ts';

export const ECHO_WAIT_MS = 30_000;

type Feed = readonly MessageRecord[];

interface AcceptedMessage {
  readonly message: UserMessage;
  readonly acceptedAt: number;
}

export class FirstMessages {
  readonly #receipts: StartReceipts;
  /** By chat: what the agent has taken and not shown yet. */
  readonly #accepted = new Map<string, AcceptedMessage>();
  /** The chats that some window shows with their first message in place of the agent's copy. */
  readonly #shown = new Set<string>();

  constructor(receipts: StartReceipts) {
    this.#receipts = receipts;
  }

  /** The agent has taken the message. */
  accept(chatId: string, message: UserMessage): void {
    this.#accepted.set(chatId, { message, acceptedAt: Date.now() });
  }

  withdraw(chatId: string): void {
    this.#accepted.delete(chatId);
  }

  forget(chatId: string): void {
    this.#accepted.delete(chatId);
    this.#shown.delete(chatId);
  }

  merged(chatId: string, feed: Feed, broadcast: boolean): Feed {
    const missing = this.#missing(chatId, feed);
    if (missing) this.#shown.add(chatId);
    else if (broadcast) this.#shown.delete(chatId);
    return missing ? withMessage(feed, missing) : feed;
  }

  needsMerge(chatId: string): boolean {
    return (
      this.#shown.has(chatId) ||
      this.#acceptedMessage(chatId) !== null ||
      this.#receipts.read(chatId)?.message !== undefined
    );
  }

  #missing(chatId: string, feed: Feed): UserMessage | null {
    const receipt = this.#receipts.read(chatId);
    if (!receipt || receipt.phase === 'cancelled' || receipt.phase === 'failed') {
      this.#accepted.delete(chatId);
      return null;
    }
    if (receipt.phase === 'accepted') return this.#acceptedMissing(chatId, feed);
    const { digest, phase, message } = receipt;
    if (!message || !echoes(feed, message)) return message ?? null;
    // Before it is sent, the same words can only come from another attempt.
    if (phase !== 'creating') this.#receipts.write(chatId, { digest, chatId, phase: 'accepted' });
    return null;
  }

  #acceptedMissing(chatId: string, feed: Feed): UserMessage | null {
    const message = this.#acceptedMessage(chatId);
    if (!message) return null;
    const isAnswered = feed.some(({ role }) => role === 'assistant');
    if (!isAnswered && !echoes(feed, message)) return message;
    this.#accepted.delete(chatId);
    return null;
  }

  /** An agent that never shows the message has put it another way. */
  #acceptedMessage(chatId: string): UserMessage | null {
    const accepted = this.#accepted.get(chatId);
    if (accepted && Date.now() - accepted.acceptedAt <= ECHO_WAIT_MS) return accepted.message;
    this.#accepted.delete(chatId);
    return null;
  }
}

function echoes(feed: Feed, { text, attachments }: UserMessage): boolean {
  return feed.some(
    message =>
      message.role === 'user' &&
      message.compaction === undefined &&
      message.text === text &&
      message.attachments.length === attachments.length,
  );
}

/** One that never arrived keeps its place before what was said after it. */
function withMessage(feed: Feed, message: UserMessage): Feed {
  const others = feed.filter(other => !isBlankUserMessage(other));
  const next = others.findIndex(({ createdAt }) => createdAt > message.createdAt);
  return others.toSpliced(next < 0 ? others.length : next, 0, message);
}
