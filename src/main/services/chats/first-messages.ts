/** Shows the first message of a new chat until the agent's own copy of it is there. */

import type { MessageRecord, UserMessage } from '../../../domain/chats/chat-records.ts';
import { isBlankUserMessage } from '../../../domain/chats/message-history.ts';
import { isEchoed } from './message-echo.ts';
import type { StartReceipts } from './start-receipts.ts';

type Feed = readonly MessageRecord[];

export class FirstMessages {
  readonly #receipts: StartReceipts;
  /** The chats that some window shows with their first message in place of the agent's copy. */
  readonly #shown = new Set<string>();

  constructor(receipts: StartReceipts) {
    this.#receipts = receipts;
  }

  forget(chatId: string): void {
    this.#shown.delete(chatId);
  }

  merged(chatId: string, feed: Feed, broadcast: boolean): Feed {
    const missing = this.#missing(chatId, feed);
    if (missing) this.#shown.add(chatId);
    else if (broadcast) this.#shown.delete(chatId);
    return missing ? withMessage(feed, missing) : feed;
  }

  needsMerge(chatId: string): boolean {
    return this.#shown.has(chatId) || this.#receipts.read(chatId)?.message !== undefined;
  }

  #missing(chatId: string, feed: Feed): UserMessage | null {
    const receipt = this.#receipts.read(chatId);
    if (!receipt?.message) return null;
    const { digest, phase, message } = receipt;
    if (!isEchoed(feed, message)) return message;
    // Before it is sent, the same words can only come from another attempt.
    if (phase !== 'creating') this.#receipts.write(chatId, { digest, chatId, phase: 'accepted' });
    return null;
  }
}

/** One that never arrived keeps its place before what was said after it. */
function withMessage(feed: Feed, message: UserMessage): Feed {
  const others = feed.filter(other => !isBlankUserMessage(other));
  const next = others.findIndex(({ createdAt }) => createdAt > message.createdAt);
  return others.toSpliced(next < 0 ? others.length : next, 0, message);
}
