/** Turns what the engine reports of a chat's session into the feed that is stored and shown. */
import type { ChatNetworkRetry } from '../../../../domain/agent-events.ts';
import type {
  AssistantMessage,
  ChatForkOf,
  MessageRecord,
  RelayUsage,
} from '../../../../domain/chat-records.ts';
import type { ChatSpend } from '../../../../domain/usage.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../running-environment.ts';
import type { CardPlace, SessionState } from '../session-state.ts';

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

/** What the engine tells of a subagent's session. */
export interface KnownSubagent {
  readonly title?: string | undefined;
  readonly agent?: string | undefined;
  readonly created?: number | undefined;
  readonly busy?: boolean | undefined;
}

export class AgentSessions {
  readonly #context: AgentContext;
  readonly #approvals: SessionApprovals;
  readonly #folders: SessionFolders;
  readonly #inChatOrder: InChatOrder;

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
  }

  /** The stored feed with everything that was published. */
  snapshotMessages(chatId: string): readonly MessageRecord[] {
    return notYet(chatId, this.#context, this.#approvals, this.#folders, this.#inChatOrder);
  }

  /** Whether it is a note of the application's own, with that prefix when one is given. */
  isSettingsMessage(state: SessionState, messageId: string, prefix?: string): boolean {
    return notYet(state, messageId, prefix);
  }

  /** Rebuilds the message's turn soon: once for all that arrives until then. */
  scheduleRebuild(sessionId: string, messageId: string): void {
    notYet(sessionId, messageId);
  }

  /** Runs what is scheduled for the session now, down to the store. */
  flushRebuilds(sessionId: string): void {
    notYet(sessionId);
  }

  cancelScheduledRebuilds(): void {
    notYet();
  }

  /** Publishes what has changed in the message's turn, or anywhere in the session. */
  rebuild(sessionId: string, messageId?: string): void {
    notYet(sessionId, messageId);
  }

  /** Publishes the whole feed anew. What the session never knew stays in it. */
  republish(state: SessionState): void {
    notYet(state);
  }

  clearStreamingWrites(): void {
    notYet();
  }

  /** The engine's new session; null when the conversation has to go as text. */
  async forkSession(
    env: RunningEnvironment,
    chatId: string,
    directory: string,
    forkOf: ChatForkOf,
  ): Promise<string | null> {
    return notYet(env, chatId, directory, forkOf);
  }

  /** Reads the session's history from the engine; makes the session's state when there is none. */
  async reloadSession(chatId: string, sessionId: string): Promise<void> {
    notYet(chatId, sessionId);
  }

  /** The chat's own session went idle. */
  settle(state: SessionState): void {
    notYet(state);
  }

  recordUsage(usage: RelayUsage): void {
    notYet(usage);
  }

  networkRetry(sessionId: string | null, retry: ChatNetworkRetry | null): void {
    notYet(sessionId, retry);
  }

  /** The relay reads a stopped answer to its end, or has finished. */
  usageDraining(sessionId: string | null, draining: boolean): void {
    notYet(sessionId, draining);
  }

  chatUsage(state: SessionState): ChatSpend {
    return notYet(state);
  }

  /** The step of the chat's own session that delegated to the subagent. */
  delegatingStep(rootId: string, root: SessionState, sessionId: string): CardPlace | null {
    return notYet(rootId, root, sessionId);
  }

  adoptSubagent(sessionId: string, parentId: string, known: KnownSubagent): SessionState | null {
    return notYet(sessionId, parentId, known);
  }

  /** The run behind the chat's feed is gone: nothing in it works or waits any more. */
  interruptChat(chatId: string, keepStatus = false): void {
    notYet(chatId, keepStatus);
  }

  expireSession(state: SessionState): void {
    notYet(state);
  }

  /** The environment for which a turn was paused didn't come up. */
  failRestartedTurn(chatId: string): void {
    notYet(chatId);
  }

  forgetChat(chatId: string, sessionId?: string | null): void {
    notYet(chatId, sessionId);
  }

  /** The engine couldn't delete the session of a purged chat: it is asked again when it next runs. */
  keepPendingDelete(chatId: string, sessionId: string): void {
    notYet(chatId, sessionId);
  }

  async drainPendingDeletes(env: RunningEnvironment): Promise<void> {
    notYet(env);
  }

  rememberInterruption(chatId: string, message: MessageRecord | AssistantMessage): void {
    notYet(chatId, message);
  }
}

function notYet(..._inputs: readonly unknown[]): never {
  throw new Error('agent sessions are being built');
}
