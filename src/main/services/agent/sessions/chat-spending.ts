/** What the router charges for the answers of a chat, and what the chat has spent with it. */

import { type ChatSpend, chatSpend } from '../../../../domain/account/usage.ts';
import type { RelayUsage } from '../../../../domain/chats/chat-records.ts';
import { startOf, turnsOf } from '../../opencode/feed/feed-turns.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';
import { rootOf } from '../agent-context.ts';
import type { FeedPublisher } from '../feed/feed-publisher.ts';
import type { SessionState } from './session-state.ts';
import { SpendLedger } from './spend-ledger.ts';

export class ChatSpending {
  readonly #context: AgentContext;
  readonly #feeds: FeedPublisher;
  readonly #ledger: SpendLedger;

  constructor(context: AgentContext, feeds: FeedPublisher) {
    this.#context = context;
    this.#feeds = feeds;
    this.#ledger = new SpendLedger(context);
  }

  /** Grows step by step while a turn works, before the turn has its own figures. */
  chatUsage(state: SessionState): ChatSpend {
    const { amounts, openSince } = this.#ledger.spendOf(state.chatId);
    const open = openSince === null ? [] : state.costs.filter(({ at }) => at >= openSince);
    return chatSpend([
      ...amounts,
      ...open.map(({ cost, promptTokens, completionTokens }) => ({
        cost,
        inputTokens: promptTokens,
        outputTokens: completionTokens,
      })),
    ]);
  }

  forgetChat(chatId: string): void {
    this.#ledger.forgetChat(chatId);
  }

  recordUsage(usage: RelayUsage): void {
    const root = this.#rootOf(usage.sessionId);
    if (!root) return;
    const { sid, state } = root;
    state.costs.push(usage);
    this.#context.options.store.addUsage(state.chatId, usage);
    this.#feeds.rebuild(sid, answerAt(state, usage.at));
    this.#context.patchChat(state.chatId, this.chatUsage(state), { touch: false });
  }

  /** While a stopped answer is still read to its end, its price can grow. */
  usageDraining(sessionId: string | null, draining: boolean): void {
    const root = this.#rootOf(sessionId);
    if (!root) return;
    root.state.draining = Math.max(0, root.state.draining + (draining ? 1 : -1));
    this.#feeds.rebuild(root.sid);
  }

  #rootOf(sessionId: string | null): ChatSession | null {
    return sessionId === null ? null : rootOf(this.#context, sessionId);
  }
}

/** The answer of the turn that ran at that time. */
function answerAt(state: SessionState, at: number): string | undefined {
  return turnsOf(state).findLast(turn => startOf(turn) <= at)?.answers[0]?.id;
}
