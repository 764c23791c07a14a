/**
 * Answers the engine's requests for leave. The task's settings decide each one at the moment of the
 * answer; only what they leave open is put before the user.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { subagentsOf } from '../../../../domain/tasks/task-defaults.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import { shellLine } from '../../opencode/permission-request.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { subagentSlotKey } from '../subagents/subagent-slots.ts';
import type { ApprovalServices } from './approval-services.ts';
import { answerRequest } from './engine-replies.ts';
import { HeldRefusals } from './held-refusals.ts';
import { hasStopped, liveDecision } from './live-decision.ts';
import { answerUnder, type UserAnswer } from './permission-answer.ts';
import { permissionCard } from './permission-card.ts';
import { leaveKey, requestedLeave } from './requested-leave.ts';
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
  readonly #refusals: HeldRefusals;
  readonly #replies = new SerialQueue();

  constructor(services: ApprovalServices) {
    this.#services = services;
    this.#context = services.context;
    this.#refusals = new HeldRefusals(services.context);
  }

  /** Answers by the settings, or shows the card. Never fails. */
  async resolve(rootId: string, root: SessionState, request: EnginePermission): Promise<void> {
    const { id, sessionID } = request;
    if (!root.pending.has(id) || this.#replying.has(id)) return;
    if (hasStopped(this.#context, root, request)) {
      // Asked before the engine heard of the stop: an answer would serve no turn.
      root.pending.delete(id);
      await rejectStoppedRequests(this.#services, rootId, root, new Set([sessionID]), [request]);
      return;
    }
    const decision = this.#refusals.decisionOf(root, request);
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

  /** Takes the user's answer. */
  async answer(chatId: string, id: string, answer: UserAnswer): Promise<void> {
    const isHeld = answer.decision === 'reject' && this.#holdBack(chatId, id, answer);
    if (!isHeld) await this.#reply(chatId, id, answer);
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
      if (decision === 'deny') {
        await wait(SIMULTANEOUS_MS);
        if (this.#refusals.wouldSpread(root, request)) return;
      }
      await this.#reply(root.chatId, id, null);
    } catch (error) {
      this.#context.options.log(`live permission: ${messageOf(error)}`);
      if (!this.#context.env || root.stopped || !root.pending.has(id)) return;
      const refused = root.permissions.get(id);
      if (refused && this.#refusals.forget(request)) {
        refused.part = { ...refused.part, decision: null, note: '' };
      }
      this.#ask(rootId, root, request);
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

  /** Shows the refusal at once, and tells whether it has to wait. */
  #holdBack(chatId: string, id: string, answer: UserAnswer): boolean {
    const session = this.#context.sessionOf(chatId);
    const request = session?.state.pending.get(id);
    const card = session?.state.permissions.get(id);
    if (!session || !request || card?.part.decision !== null || card.part.expired) return false;
    const { sid, state } = session;
    if (!this.#refusals.wouldSpread(state, request)) return false;
    this.#refusals.hold(request, answer);
    card.part = { ...card.part, ...answer };
    this.#services.resume(state);
    this.#services.rebuild(sid);
    return true;
  }

  /** A subagent without a slot gets its answer later. */
  #mayStart(rootId: string, root: SessionState, request: EnginePermission): boolean {
    const { id, type, sessionID, callID } = request;
    if (type !== 'task' || sessionID !== rootId) return true;
    const key = subagentSlotKey(sessionID, callID, id);
    return root.slots.request(key, request, this.subagentLimit(root));
  }

  /** One after another for each card, so that no request is answered twice. Null: by the settings. */
  #reply(chatId: string, id: string, user: UserAnswer | null): Promise<void> {
    return this.#replies.run(JSON.stringify([chatId, id]), () => this.#replyNow(chatId, id, user));
  }

  async #replyNow(chatId: string, id: string, user: UserAnswer | null): Promise<void> {
    const { env } = this.#context;
    const session = this.#context.sessionOf(chatId);
    const card = session?.state.permissions.get(id)?.part;
    const request = session?.state.pending.get(id);
    const answer = user ?? this.#refusals.of(request);
    if (card && card.decision !== null && (user || !answer)) return;
    if (!env || !session || !request || card?.expired) throw new Error(STALE_PERMISSION);
    const { sid, state } = session;
    const assertCurrent = () => {
      const isCurrent = this.#context.isCurrent(env) && this.#context.sessions.get(sid) === state;
      if (isCurrent && !hasStopped(this.#context, state, request)) return;
      throw new Error(STALE_PERMISSION);
    };

    const directory = await this.#services.directories.directoryOf(env, chatId);
    assertCurrent();
    if (!state.pending.has(id)) throw new Error(STALE_PERMISSION);
    const policy = liveDecision(this.#context, state, request);
    if (answer === null && policy === 'ask') {
      this.#ask(sid, state, request);
      return;
    }
    const given = answerUnder(policy, answer, request.type);
    const settings = chatSettingsKey(this.#context, chatId);
    const covered = leaveKey(requestedLeave(this.#context, state, request));
    try {
      const { decision, note } = given;
      const words = decision === 'reject' ? this.#refusals.notesWith(state, request, note) : note;
      const reply = { decision, note: words };
      const line = shellLine(request);
      // Before the answer: the engine runs the line at once.
      if (decision !== 'reject' && line !== undefined) {
        this.#context.options.hostBridge()?.allowCommand(line);
      }
      await answerRequest(env.runtime, directory, request, reply, assertCurrent);
    } catch (error) {
      // It may have been refused along with another one, or the engine's confirmation was lost.
      await wait(REPORT_DELAY_MS);
      assertCurrent();
      if (state.pending.has(id)) throw error;
      this.resolveAll(sid, state, [...state.pending.values()]);
      return;
    }
    assertCurrent();

    state.pending.delete(id);
    const isForChat =
      given.decision === 'chat' && settings === chatSettingsKey(this.#context, chatId);
    if (isForChat) state.remembered.add(covered);
    const entry = state.permissions.get(id);
    if (entry) entry.part = { ...entry.part, ...given };
    this.#services.resume(state);
    if (entry) this.#services.rebuild(sid);
    // Others have waited for this one, or have got the same answer.
    if (given.decision !== 'reject') this.resolveAll(sid, state, [...state.pending.values()]);
  }
}
