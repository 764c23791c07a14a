/** Turns what the engine reports of a chat's sessions into the feed that is stored and shown. */
import type { ChatNetworkRetry } from '../../../../domain/agent/agent-events.ts';
import type {
  ChatForkOf,
  MessageRecord,
  RelayUsage,
} from '../../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../../domain/chats/chat-rules.ts';
import { type AgentContext, ENVIRONMENT_STOPPED } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { FeedPublisher } from '../feed/feed-publisher.ts';
import { type KnownSubagent, Subagents } from '../subagents/subagents.ts';
import { ChatSpending } from './chat-spending.ts';
import { engineAnswer } from './engine-answer.ts';
import { knownHistory, loadHistory, readHistory, startsOf } from './engine-history.ts';
import { forkEngineSession } from './fork-session.ts';
import { expireSession, interruptChat } from './lost-runs.ts';
import { drainPendingDeletes, keepPendingDelete } from './pending-deletes.ts';
import { type CardPlace, newSessionState, type SessionState, sessionEnd } from './session-state.ts';

/** What the sessions need of the approvals. */
export interface SessionApprovals {
  awaitsUser(state: SessionState): boolean;
  cancelHostApprovals(chatId: string | null, note: string): void;
}

/** What the sessions need of the prompt: the folder of a chat as the engine sees it. */
export interface SessionFolders {
  directoryOf(env: RunningEnvironment, chatId: string, create?: boolean): Promise<string>;
}

export type InChatOrder = <T>(chatId: string, work: () => Promise<T>) => Promise<T>;

/** With no finished step of the agent between them. */
const COMPACTIONS_IN_ROW_MAX = 3;

export class AgentSessions {
  readonly #context: AgentContext;
  readonly #approvals: SessionApprovals;
  readonly #folders: SessionFolders;
  readonly #inChatOrder: InChatOrder;
  readonly #feeds: FeedPublisher;
  readonly #subagents: Subagents;
  readonly #spending: ChatSpending;

  constructor(
    context: AgentContext,
    approvals: SessionApprovals,
    folders: SessionFolders,
    inChatOrder: InChatOrder,
  ) {
    this.#context = context;
    this.#approvals = approvals;
    this.#folders = folders;
    this.#inChatOrder = inChatOrder;
    this.#feeds = new FeedPublisher(context);
    this.#subagents = new Subagents(context, this.#feeds);
    this.#spending = new ChatSpending(context, this.#feeds);
  }

  /** The stored feed with everything that was told of. */
  snapshotMessages(chatId: string): readonly MessageRecord[] {
    return this.#feeds.snapshotMessages(chatId);
  }

  /** Rebuilds the message's turn soon: once for all that arrives until then. */
  scheduleRebuild(sessionId: string, messageId: string): void {
    this.#feeds.scheduleRebuild(sessionId, messageId);
  }

  /** Runs what is scheduled for the session now, down to the store. */
  flushRebuilds(sessionId: string): void {
    this.#feeds.flushRebuilds(sessionId);
  }

  cancelScheduledRebuilds(): void {
    this.#feeds.cancelScheduledRebuilds();
  }

  /** Stores and tells what has changed in the message's turn, or anywhere in the session. */
  rebuild(sessionId: string, messageId?: string): void {
    this.#feeds.rebuild(sessionId, messageId);
  }

  /** For messages that came or went in the middle. What the session never knew stays in the feed. */
  republish(state: SessionState): void {
    this.#feeds.republish(state);
  }

  /** What an undo took back from that message on is gone for good. */
  dropUndone(state: SessionState, messageId: string): void {
    this.#feeds.dropUndone(state, messageId);
  }

  clearStreamingWrites(): void {
    this.#feeds.clearStreamingWrites();
  }

  /** The engine's new session; null when the conversation has to go as text. */
  async forkSession(
    env: RunningEnvironment,
    chatId: string,
    directory: string,
    forkOf: ChatForkOf,
  ): Promise<string | null> {
    const { store } = this.#context.options;
    const isSource = store.sessionIdOf(forkOf.chatId) === forkOf.sessionId;
    const copied = store.listMessages(chatId);
    const hasRequest = copied.some(({ role }) => role === 'user');
    if (!isSource || forkOf.chatId === chatId || !hasRequest) return null;
    return this.#inChatOrder(forkOf.chatId, async () => {
      this.#context.assertCurrent(env);
      const sourceDirectory = await this.#folders.directoryOf(env, forkOf.chatId, false);
      this.#context.assertCurrent(env);
      const fork = { env, chatId, source: forkOf, sourceDirectory, copied, directory };
      return forkEngineSession(this.#context, fork);
    });
  }

  /**
   * Reads the session's history from the engine; makes the session's state when there is none. False:
   * the engine didn't tell, or it is no longer wanted.
   */
  async reloadSession(chatId: string, sessionId: string): Promise<boolean> {
    const { env, sessions, options } = this.#context;
    if (!env) return false;
    const directory = await this.#folders.directoryOf(env, chatId);
    if (!this.#context.isCurrent(env)) return false;
    const known = knownHistory(sessions.get(sessionId));
    const history = await engineAnswer(
      env.runtime.client.session.messages({ sessionID: sessionId, directory }),
    );
    if (!history || !this.#context.isCurrent(env) || !this.#context.chat(chatId)) return false;
    if (this.#context.chatToSession.get(chatId) !== sessionId) return false;
    const running = sessions.get(sessionId);
    const state = running ?? newSessionState(chatId, options.store.listUsage(chatId));
    const stored = this.#feeds.snapshotMessages(chatId);
    for (const message of stored) this.#feeds.rememberInterruption(chatId, message);
    this.#feeds.rememberStored(state, stored);
    loadHistory(state, readHistory(history, options.log), startsOf(stored), known);
    if (!running) this.#feeds.rememberLost(state);
    sessions.set(sessionId, state);
    this.#feeds.republish(state);
    await this.#subagents.reload(sessionId, directory).catch(error => {
      options.log(`subagents of ${sessionId}: ${String(error)}`);
    });
    return true;
  }

  /** The chat's own session went idle. */
  settle(state: SessionState): void {
    const { chatId } = state;
    state.slots.clear();
    this.#flushChat(chatId);
    if (state.stopped && this.#context.restarting.has(chatId)) return;
    this.#context.endNetworkTrouble(chatId);
    const chat = this.#context.chat(chatId);
    if (!chat) return;
    const usage = this.#spending.chatUsage(state);
    // Once a later request is on its way, the chat's status is about that one.
    const isPast = state.awaitsRequest || (state.awaitsTurn && !state.stopped);
    if (isBusy(chat.status) && !isPast) {
      const status = sessionEnd(state, this.#approvals.awaitsUser(state));
      this.#context.patchChat(chatId, { status, ...usage });
    } else {
      this.#context.patchChat(chatId, usage, { touch: false });
    }
  }

  recordUsage(usage: RelayUsage): void {
    this.#spending.recordUsage(usage);
  }

  /** The relay reads a stopped answer to its end, or has finished. */
  usageDraining(sessionId: string | null, draining: boolean): void {
    this.#spending.usageDraining(sessionId, draining);
  }

  /**
   * Compacting doesn't help the session, and its engine would pay for summaries without end. Once a
   * summary is refused as too long, the engine fails the turn itself and keeps the reason. An abort
   * would leave the compaction open, and the user's next message would be summed up, not answered.
   */
  isOutOfContext(sessionId: string): boolean {
    return (this.#context.sessions.get(sessionId)?.overflowsInRow ?? 0) > COMPACTIONS_IN_ROW_MAX;
  }

  /** The relay tries a request of the session again; null: it no longer does. */
  networkRetry(sessionId: string | null, retry: ChatNetworkRetry | null): void {
    const chatId = sessionId === null ? null : this.#context.chatIdOf(sessionId);
    if (chatId === null) return;
    if (!retry) {
      this.#context.endNetworkTrouble(chatId);
      return;
    }
    this.#context.networkTrouble.add(chatId);
    this.#context.events.emit({ type: 'chat.network', chatId, retry });
  }

  /** The step of the chat's own session that delegated to the subagent. */
  delegatingStep(rootId: string, root: SessionState, sessionId: string): CardPlace | null {
    return this.#subagents.delegatingStep(rootId, root, sessionId);
  }

  /** Null for a session that leads to no chat here. */
  adoptSubagent(sessionId: string, parentId: string, known: KnownSubagent): SessionState | null {
    return this.#subagents.adopt(sessionId, parentId, known);
  }

  /** The run behind the chat's feed is gone: nothing in it works or waits any more. */
  interruptChat(chatId: string, keepStatus = false): void {
    interruptChat(this.#context, this.#feeds, chatId, keepStatus);
  }

  expireSession(state: SessionState): void {
    expireSession(state);
  }

  /** What the chat's turn needs in order to go on won't come any more. */
  failTurn(chatId: string): void {
    if (!this.#context.isChatBusy(chatId)) return;
    for (const state of this.#context.sessions.values()) {
      if (state.chatId === chatId) expireSession(state);
    }
    this.#flushChat(chatId);
    this.#approvals.cancelHostApprovals(chatId, ENVIRONMENT_STOPPED);
    this.interruptChat(chatId);
    this.#context.endNetworkTrouble(chatId);
  }

  /** The chat was purged. */
  forgetChat(chatId: string, sessionId?: string | null): void {
    const { sessions, chatToSession } = this.#context;
    for (const [id, state] of sessions) {
      if (id === sessionId || state.chatId === chatId) sessions.delete(id);
    }
    chatToSession.delete(chatId);
    this.#feeds.forgetChat(chatId);
    this.#spending.forgetChat(chatId);
  }

  /** The engine couldn't delete the session of a purged chat: it is asked again when it next runs. */
  keepPendingDelete(chatId: string, sessionId: string): void {
    keepPendingDelete(this.#context.options.store, chatId, sessionId);
  }

  async drainPendingDeletes(env: RunningEnvironment): Promise<void> {
    await drainPendingDeletes(this.#context, env);
  }

  #flushChat(chatId: string): void {
    for (const [sessionId, state] of this.#context.sessions) {
      if (state.chatId === chatId) this.#feeds.flushRebuilds(sessionId);
    }
  }
}
