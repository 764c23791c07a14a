/**
 * The state that all modules of the local agent share. Nothing is locked: whoever has waited looks
 * again whether the environment is still the running one and whether the chat was stopped meanwhile.
 */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { OperationEpochs } from '../../../shared/operation-epochs.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { workFolderPath } from '../files/work-folders.ts';
import { ServiceEmitter } from '../log/service-emitter.ts';
import type { AgentOptions } from './agent-options.ts';
import type { RunningEnvironment } from './environment/running-environment.ts';
import type { SessionState } from './sessions/session-state.ts';

/** Thrown when the environment changed while an operation on it was waiting. */
export const ENVIRONMENT_STOPPED = 'Окружение задачи остановлено';
/** The deepest chain of subagents that is still traced to a chat. */
export const SUBAGENT_DEPTH = 4;
/** Of what we ask the engine directly. */
export const ENGINE_REQUEST_TIMEOUT_MS = 15_000;

/** Taken when an operation begins: it gives up once the chat was stopped since. */
export interface StopMark {
  readonly chatId: string;
  readonly version: number;
}

export interface ChatSession {
  readonly sid: string;
  readonly state: SessionState;
}

export class AgentContext {
  readonly options: AgentOptions;
  readonly events: ServiceEmitter<AgentEvent>;
  /** Only the environment's own module sets it. */
  env: RunningEnvironment | null = null;
  /** Every session known in this run, by the engine's id. */
  readonly sessions = new Map<string, SessionState>();
  readonly chatToSession = new Map<string, string>();
  readonly stops = new OperationEpochs('agent-operation-cancelled');
  /** Stopped while their environment was starting: their prompt is not sent. */
  readonly cancelled = new Set<string>();
  readonly sending = new Map<string, number>();
  /** Their request to a model is being tried again. */
  readonly networkTrouble = new Set<string>();
  /** Their settings are changing: nobody else may take the environment. */
  readonly reconfiguring = new Set<string>();
  /** Paused for a new environment: the end of their turn decides nothing. */
  readonly restarting = new Set<string>();
  /** Their agent has not yet heard of its new settings. */
  readonly liveSettingsDirty = new Set<string>();
  /** Being put away: what still changes in them is no activity. */
  readonly settling = new Set<string>();

  constructor(options: AgentOptions) {
    this.options = options;
    this.events = options.events ?? new ServiceEmitter();
  }

  chat(id: string): ChatRecord | null {
    return this.options.store.getChat(id);
  }

  /** Stores a change and tells of it. A chat that is gone stays gone. */
  patchChat(id: string, patch: Partial<ChatRecord>, { touch = true } = {}): void {
    const { store } = this.options;
    const stored = store.getChat(id);
    if (!stored) return;
    const updatedAt = touch && !this.settling.has(id) ? Date.now() : stored.updatedAt;
    const chat = { ...stored, ...patch, updatedAt };
    store.putChat(chat, this.chatToSession.get(id) ?? store.sessionIdOf(id));
    this.events.emit({ type: 'chat.updated', chat });
  }

  /** A chat that we don't know passes: whoever needs it finds out. */
  assertLocalChat(id: string): void {
    const chat = this.chat(id);
    if (chat && executionTargetOf(chat.settings).kind !== 'local')
      throw new Error('remote-adapter-required');
  }

  workFolder(chatId: string): string {
    return workFolderPath(this.options.workRoot, chatId);
  }

  stopMark(chatId: string): StopMark {
    return { chatId, version: this.stops.version(chatId) };
  }

  markStopped(chatId: string): void {
    this.stops.advance(chatId);
  }

  unstopped({ chatId, version }: StopMark): boolean {
    return this.stops.isCurrent(chatId, version);
  }

  /** Holds the environment for the chat until the function that it gives is called. */
  beginSend(chatId: string): () => void {
    this.sending.set(chatId, (this.sending.get(chatId) ?? 0) + 1);
    let ended = false;
    return () => {
      if (ended) return;
      ended = true;
      const left = (this.sending.get(chatId) ?? 1) - 1;
      if (left > 0) {
        this.sending.set(chatId, left);
        return;
      }
      this.sending.delete(chatId);
      this.cancelled.delete(chatId);
    };
  }

  isCurrent(env: RunningEnvironment, mark?: StopMark): boolean {
    return this.env === env && (!mark || this.unstopped(mark));
  }

  assertCurrent(env: RunningEnvironment): void {
    if (this.env !== env) throw new Error(ENVIRONMENT_STOPPED);
  }

  /** For what is tried without being needed: a failure is only logged. */
  async quiet<T>(label: string, call: Promise<T>): Promise<T | null> {
    try {
      return await call;
    } catch (error) {
      this.options.log(`${label}: ${messageOf(error)}`);
      return null;
    }
  }

  /** Whether another chat works in the environment, or is about to. */
  othersBusy(chatId: string | null): boolean {
    const holders = new Set([...this.sessions.values()].map(state => state.chatId));
    for (const id of this.sending.keys()) holders.add(id);
    return [...holders].some(id => id !== chatId && this.isChatBusy(id));
  }

  isChatBusy(chatId: string): boolean {
    const chat = this.chat(chatId);
    return chat !== null && isBusy(chat.status);
  }

  /** The chat's own session. */
  sessionOf(chatId: string): ChatSession | null {
    const sid = this.chatToSession.get(chatId);
    const state = sid === undefined ? undefined : this.sessions.get(sid);
    return sid !== undefined && state ? { sid, state } : null;
  }

  chatIdOf(sessionId: string): string | null {
    const state = this.sessions.get(sessionId);
    if (state) return state.chatId;
    for (const [chatId, sid] of this.chatToSession) if (sid === sessionId) return chatId;
    return null;
  }

  /** The chat's own session to which a subagent's leads. */
  rootIdOf(sessionId: string): string | null {
    let id = sessionId;
    for (let depth = 0; depth <= SUBAGENT_DEPTH; depth += 1) {
      const state = this.sessions.get(id);
      if (!state) return null;
      if (state.parent === null) return id;
      id = state.parent;
    }
    return null;
  }

  endNetworkTrouble(chatId: string): void {
    if (!this.networkTrouble.delete(chatId)) return;
    this.events.emit({ type: 'chat.network', chatId, retry: null });
  }
}

/** The chat's own session to which this one leads; null for a session that no chat here knows. */
export function rootOf(context: AgentContext, sessionId: string): ChatSession | null {
  const sid = context.rootIdOf(sessionId);
  const state = sid === null ? undefined : context.sessions.get(sid);
  return sid !== null && state ? { sid, state } : null;
}
