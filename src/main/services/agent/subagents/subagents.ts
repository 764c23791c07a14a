/** The sessions that the engine makes for the agents to which a chat's agent delegates. */

import { subagentTitle } from '../../../../domain/agent/agents.ts';
import type { SubagentRecord } from '../../../../domain/chats/chat-records.ts';
import { toolMetadata } from '../../opencode/engine-records.ts';
import { type AgentContext, SUBAGENT_DEPTH } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { FeedPublisher } from '../feed/feed-publisher.ts';
import { engineAnswer } from '../sessions/engine-answer.ts';
import { knownHistory, loadHistory, readHistory, startsOf } from '../sessions/engine-history.ts';
import { type CardPlace, newSessionState, type SessionState } from '../sessions/session-state.ts';

/** What the engine tells of a subagent's session. */
export interface KnownSubagent {
  readonly title?: string | undefined;
  readonly agent?: string | undefined;
  readonly created?: number | undefined;
  readonly busy?: boolean | undefined;
}

/** The history of a subagent that has ended, as it was last read. */
interface ReadHistory {
  readonly env: RunningEnvironment;
  readonly updated: number;
}

interface Reload {
  readonly env: RunningEnvironment;
  readonly directory: string;
  readonly stored: readonly SubagentRecord[];
  readonly starts: ReadonlyMap<string, number>;
  readonly visited: Set<string>;
}

export class Subagents {
  readonly #context: AgentContext;
  readonly #feeds: FeedPublisher;
  readonly #read = new WeakMap<SessionState, ReadHistory>();

  constructor(context: AgentContext, feeds: FeedPublisher) {
    this.#context = context;
    this.#feeds = feeds;
  }

  /** The step of the chat's own session that led to the subagent, perhaps through others. */
  delegatingStep(rootId: string, root: SessionState, sessionId: string): CardPlace | null {
    const delegated = this.#belowRoot(rootId, sessionId);
    for (const messageId of root.order.toReversed()) {
      const step = root.parts
        .get(messageId)
        ?.find(
          part =>
            part.type === 'tool' &&
            part.tool === 'task' &&
            toolMetadata(part).sessionId === delegated,
        );
      if (step?.type === 'tool') return { messageID: step.messageID, callID: step.callID };
    }
    return null;
  }

  /** Null for a session that leads to no chat here, or is known as something else. */
  adopt(
    sessionId: string,
    parentId: string,
    known: KnownSubagent,
    records?: readonly SubagentRecord[],
  ): SessionState | null {
    const { sessions, options } = this.#context;
    const parent = sessions.get(parentId);
    if (!parent || this.#context.rootIdOf(parentId) === null) return null;
    const { chatId } = parent;
    const adopted = sessions.get(sessionId);
    if (adopted && (adopted.parent !== parentId || adopted.chatId !== chatId)) return null;
    const state = adopted ?? newSessionState(chatId, [], parentId);
    if (!adopted) {
      const stored = (records ?? options.store.listSubagents(chatId)).find(
        ({ id }) => id === sessionId,
      );
      // One that we have on record isn't at work again until the engine says so.
      state.busy = known.busy ?? !stored;
      if (stored) this.#recall(state, stored);
      sessions.set(sessionId, state);
    }
    if (this.#learn(state, known) || !adopted) this.#feeds.rebuild(sessionId);
    return state;
  }

  /** Reads the histories of all subagents below the session. */
  async reload(sessionId: string, directory: string): Promise<void> {
    const { env, options } = this.#context;
    const state = this.#context.sessions.get(sessionId);
    if (!env || !state) return;
    const stored = options.store.listSubagents(state.chatId);
    const starts = startsOf(stored.flatMap(({ messages }) => messages));
    const visited = new Set([sessionId]);
    await this.#reloadBelow(sessionId, { env, directory, stored, starts, visited }, 0);
  }

  async #reloadBelow(parentId: string, reload: Reload, depth: number): Promise<void> {
    if (depth >= SUBAGENT_DEPTH) return;
    const { env, directory, visited, stored } = reload;
    const { client } = env.runtime;
    const children = await engineAnswer(
      client.session.children({ sessionID: parentId, directory }),
    );
    for (const { id, title, time } of children ?? []) {
      if (!this.#context.isCurrent(env)) return;
      if (visited.has(id)) continue;
      visited.add(id);
      const state = this.adopt(id, parentId, { title, created: time.created, busy: false }, stored);
      if (!state) continue;
      await this.#readHistory(id, state, time.updated, reload);
      await this.#reloadBelow(id, reload, depth + 1);
    }
  }

  async #readHistory(
    sessionID: string,
    state: SessionState,
    updated: number,
    { env, directory, starts }: Reload,
  ): Promise<void> {
    const read = this.#read.get(state);
    const isRead = read?.env === env && read.updated === updated;
    if (isRead && !state.busy && !state.stopped) return;
    const known = knownHistory(state);
    const history = await engineAnswer(
      env.runtime.client.session.messages({ sessionID, directory }),
    );
    if (!history || !this.#context.isCurrent(env)) return;
    if (this.#context.sessions.get(sessionID) !== state) return;
    loadHistory(state, readHistory(history, this.#context.options.log), starts, known);
    this.#feeds.rebuild(sessionID);
    if (state.subagent?.endedAt != null) this.#read.set(state, { env, updated });
    else this.#read.delete(state);
  }

  #recall(state: SessionState, { title, agent, startedAt, endedAt, messages }: SubagentRecord) {
    state.subagent = { title, agent, startedAt, endedAt };
    this.#feeds.rememberStored(state, messages);
  }

  /** True when there was something new. */
  #learn(state: SessionState, known: KnownSubagent): boolean {
    const before = state.subagent;
    if (!before) return false;
    const named = subagentTitle(known.title ?? '');
    const title = named.title || before.title;
    const agent = known.agent || named.agent || before.agent;
    const startedAt = known.created ?? before.startedAt;
    state.subagent = { ...before, title, agent, startedAt };
    return title !== before.title || agent !== before.agent || startedAt !== before.startedAt;
  }

  #belowRoot(rootId: string, sessionId: string): string {
    let id = sessionId;
    for (let depth = 0; depth < SUBAGENT_DEPTH; depth += 1) {
      const parent = this.#context.sessions.get(id)?.parent ?? null;
      if (parent === null || parent === rootId) return id;
      id = parent;
    }
    return id;
  }
}
