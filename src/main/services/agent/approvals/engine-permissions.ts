/**
 * Answers the engine's requests for leave. The task's settings decide each one at the moment of the
 * answer; only what they leave open is put before the user.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { subagentsOf } from '../../../../domain/task-defaults.ts';
import { messageOf } from '../../../../shared/message-of.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { uiToolOf } from '../../../../shared/ui-tools.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';
import type { SessionState } from '../session-state.ts';
import { subagentSlotKey } from '../subagent-slots.ts';
import type { ApprovalServices } from './approval-services.ts';
import { answerRequest } from './engine-replies.ts';
import { hasStopped, liveDecision, permissionKey } from './live-decision.ts';
import { answerUnder, type UserAnswer } from './permission-answer.ts';
import { permissionCard } from './permission-card.ts';
import { rejectStoppedRequests } from './stopped-requests.ts';
import { chatSettingsKey } from './task-chat.ts';

const STALE_PERMISSION = 'permission-request-stale';
/** The engine asks one after another for what an agent wants to do at once. */
const SIMULTANEOUS_MS = 200;
/** By then the engine has told how a request ended. */
const REPORT_DELAY_MS = 500;

export class EnginePermissions {
  readonly #services: ApprovalServices;
  readonly #context: AgentContext;
  /** Being answered by the task's settings. */
  readonly #replying = new Set<string>();
  readonly #replies = new SerialQueue();

  constructor(services: ApprovalServices) {
    this.#services = services;
    this.#context = services.context;
  }

  /** Answers by the settings, or shows the card. Never fails. */
  async resolve(rootId: string, root: SessionState, request: EnginePermission): Promise<void> {
    const { id, sessionID } = request;
    if (!root.pending.has(id) || this.#replying.has(id)) return;
    if (hasStopped(this.#context, root, request)) {
      // Asked before the engine heard of the stop: an answer would serve no turn.
      root.pending.delete(id);
      await rejectStoppedRequests(this.#services, rootId, root, new Set([sessionID]));
      return;
    }
    const decision = liveDecision(this.#context, root, request);
    if (root.slots.waits(id)) {
      if (decision === 'allow') return;
      root.slots.drop(id);
    }
    if (decision === 'ask') {
      if (!root.permissions.has(id)) this.#ask(rootId, root, request);
    } else if (decision === 'deny' || this.#mayStart(rootId, root, request)) {
      await this.#answerByPolicy(rootId, root, request, decision);
    }
  }

  /** Gives the user's answer to the engine. */
  answer(chatId: string, id: string, answer: UserAnswer): Promise<void> {
    return this.#reply(chatId, id, answer);
  }

  /** After a change of what the chat may do. */
  async refresh({ sid, state }: ChatSession): Promise<void> {
    for (const request of [...state.pending.values()]) await this.resolve(sid, state, request);
    this.resolveAll(sid, state, state.slots.admit(this.subagentLimit(state)));
  }

  subagentLimit({ chatId }: SessionState): number {
    const chat = this.#context.chat(chatId);
    return chat ? subagentsOf(chat.settings).maxParallel : 0;
  }

  /** Without waiting for the answers. */
  resolveAll(rootId: string, root: SessionState, requests: readonly EnginePermission[]): void {
    for (const request of requests) void this.resolve(rootId, root, request);
  }

  async #answerByPolicy(
    rootId: string,
    root: SessionState,
    request: EnginePermission,
    decision: 'allow' | 'deny',
  ): Promise<void> {
    const { id } = request;
    this.#replying.add(id);
    try {
      if (decision === 'deny' && (await this.#refusesOthers(root, request))) return;
      await this.#reply(root.chatId, id, null);
    } catch (error) {
      this.#context.options.log(`live permission: ${messageOf(error)}`);
      const isOpen = this.#context.env && !root.stopped && root.pending.has(id);
      if (isOpen) this.#ask(rootId, root, request);
    } finally {
      this.#replying.delete(id);
    }
  }

  #ask(rootId: string, root: SessionState, request: EnginePermission): void {
    const { id, messageID, callID } = request;
    if (!root.permissions.has(id)) {
      const part = permissionCard(this.#context, root, request);
      root.permissions.set(id, { part, messageID, callID });
    }
    this.#context.patchChat(root.chatId, { status: 'awaiting' });
    this.#services.rebuild(rootId);
  }

  /**
   * With one request the engine refuses all that are open in the same session. A refusal by the
   * settings comes after the answers to those that may still be allowed.
   */
  async #refusesOthers(root: SessionState, { id, sessionID }: EnginePermission): Promise<boolean> {
    await wait(SIMULTANEOUS_MS);
    return [...root.pending.values()].some(
      other =>
        other.id !== id &&
        other.sessionID === sessionID &&
        liveDecision(this.#context, root, other) !== 'deny',
    );
  }

  /** What may not start yet gets its answer later. */
  #mayStart(rootId: string, root: SessionState, request: EnginePermission): boolean {
    const { id, type, sessionID, callID } = request;
    if (type === 'task' && sessionID === rootId) {
      const key = subagentSlotKey(sessionID, callID, id);
      return root.slots.request(key, request, this.subagentLimit(root));
    }
    // Cards that the agent puts into its chat are made from the engine's records: no lane to find it.
    if (!type.startsWith('host_') || uiToolOf(type)) return true;
    const { lane } = this.#context;
    if (lane.busy(type)) {
      lane.whenFree(type, () => {
        void this.resolve(rootId, root, request);
        return lane.busy(type);
      });
      return false;
    }
    // Before any wait: the next request for this tool has to find the lane taken.
    lane.grant(type, rootId);
    return true;
  }

  /** One after another for each card, so that no request is answered twice. Null: by the settings. */
  #reply(chatId: string, id: string, user: UserAnswer | null): Promise<void> {
    return this.#replies.run(JSON.stringify([chatId, id]), () => this.#replyNow(chatId, id, user));
  }

  async #replyNow(chatId: string, id: string, user: UserAnswer | null): Promise<void> {
    const { env } = this.#context;
    const session = this.#context.sessionOf(chatId);
    const card = session?.state.permissions.get(id)?.part;
    if (card && card.decision !== null) return;
    const request = session?.state.pending.get(id);
    if (!env || !session || !request || card?.expired) throw new Error(STALE_PERMISSION);
    const { sid, state } = session;
    const assertCurrent = () => {
      const isCurrent = this.#context.isCurrent(env) && this.#context.sessions.get(sid) === state;
      if (!isCurrent || hasStopped(this.#context, state, request))
        throw new Error(STALE_PERMISSION);
    };

    const directory = await this.#services.directories.directoryOf(env, chatId);
    assertCurrent();
    if (!state.pending.has(id)) throw new Error(STALE_PERMISSION);
    const policy = liveDecision(this.#context, state, request);
    if (user === null && policy === 'ask') {
      this.#ask(sid, state, request);
      return;
    }
    const given = answerUnder(policy, user, request.type);
    const settings = chatSettingsKey(this.#context, chatId);
    try {
      await answerRequest(env.runtime, directory, request, given, assertCurrent);
    } catch (error) {
      // It may have been refused along with another one.
      await wait(REPORT_DELAY_MS);
      assertCurrent();
      if (!state.pending.has(id)) return;
      throw error;
    }
    assertCurrent();

    state.pending.delete(id);
    const isForChat =
      given.decision === 'chat' && settings === chatSettingsKey(this.#context, chatId);
    if (isForChat) state.remembered.add(permissionKey(request));
    const entry = state.permissions.get(id);
    if (entry) entry.part = { ...entry.part, ...given };
    this.#services.resume(state);
    if (entry) this.#services.rebuild(sid);
    // Others have waited for this one, or have got the same answer.
    if (given.decision !== 'reject') this.resolveAll(sid, state, [...state.pending.values()]);
  }
}
