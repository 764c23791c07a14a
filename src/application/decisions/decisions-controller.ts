/** Sends what the user answers to the questions and requests of agents. */

import type { PermissionDecision } from '../../domain/chats/message-parts.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ExecutionTarget } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { chatTarget, targetReachable } from '../tasks/task-places.ts';
import { DecisionAgents } from './decision-agents.ts';
import {
  type DecisionAnswer,
  type HeldDecision,
  heldDecision,
  type QuestionAnswers,
} from './decision-answers.ts';

/** So long an answer from the inbox can be taken back. */
export const DECISION_HOLD_MS = 4000;

type Target = ExecutionTarget | null | undefined;

interface HeldAnswer {
  readonly request: string;
  readonly timer: ReturnType<typeof setTimeout>;
  send(): Promise<void>;
}

export class DecisionsController {
  readonly #deps: ControllerDeps;
  readonly #agents: DecisionAgents;
  /** By the id of the decision. */
  readonly #held = new Map<string, HeldAnswer>();
  /** By `requestKey`. */
  readonly #sending = new Map<string, Promise<boolean>>();
  #disposed = false;

  constructor(deps: ControllerDeps) {
    this.#deps = deps;
    this.#agents = new DecisionAgents(deps);
  }

  answerQuestion(chatId: string, partId: string, answers: QuestionAnswers): Promise<boolean> {
    return this.#answerInChat(chatId, partId, { kind: 'question', answers });
  }

  dismissQuestion(chatId: string, partId: string): Promise<boolean> {
    return this.#answerInChat(chatId, partId, { kind: 'dismiss' });
  }

  answerPermission(
    chatId: string,
    partId: string,
    decision: PermissionDecision,
    note = '',
  ): Promise<boolean> {
    return this.#answerInChat(chatId, partId, { kind: 'permission', decision }, note);
  }

  /** Holds the answer for a moment before it leaves. The first answer to a decision counts. */
  answerDecision(decision: Decision, answer: DecisionAnswer): void {
    const { id, chatId, part, executionTarget } = decision;
    const request = requestKey(chatId, part.id);
    if (this.#disposed || this.#held.has(id) || this.#sending.has(request)) return;
    if (!this.#reachableOrReport(executionTarget)) return;
    this.#held.set(id, {
      request,
      timer: setTimeout(() => void this.releaseDecision(id), DECISION_HOLD_MS),
      send: async () => {
        if (!this.#reachable(executionTarget)) throw disconnected();
        await this.#call(chatId, part.id, answer, '');
      },
    });
    this.#showHeld(id, heldDecision(decision, answer));
  }

  takeBackDecision(id: string): void {
    if (this.#stopHolding(id)) this.#showHeld(id);
  }

  async releaseDecision(id: string): Promise<void> {
    const held = this.#stopHolding(id);
    if (!held) return;
    await this.#send(held.request, held.send);
    this.#showHeld(id);
  }

  /** Lets an agent of the user's answer; one that is remembered gets the project's next questions. */
  delegateDecision(decision: Decision, agentId: string, remember = false): Promise<boolean> {
    return this.#agents.delegate(decision, agentId, remember);
  }

  setDecisionAgent(folder: string | null, agentId: string | null, target?: Target): void {
    this.#agents.remember(folder, agentId, target);
  }

  /** What the user has answered must not go down with the window. */
  dispose(): void {
    this.#disposed = true;
    for (const id of [...this.#held.keys()]) void this.releaseDecision(id);
    this.#agents.dispose();
  }

  async #answerInChat(chatId: string, partId: string, answer: DecisionAnswer, note = '') {
    if (this.#disposed) return false;
    if (!this.#reachableOrReport(chatTarget(this.#deps.store.get().chats, chatId))) return false;
    const request = requestKey(chatId, partId);
    for (const [id, held] of this.#held) if (held.request === request) this.takeBackDecision(id);
    return this.#send(request, () => this.#call(chatId, partId, answer, note));
  }

  /** Whoever answers while another answer is on its way gets the outcome of that one. */
  #send(request: string, call: () => Promise<void>): Promise<boolean> {
    const sent =
      this.#sending.get(request) ??
      this.#deps.toasts
        .guarded(
          call().then(() => true),
          false,
        )
        .finally(() => this.#sending.delete(request));
    this.#sending.set(request, sent);
    return sent;
  }

  #call(chatId: string, partId: string, answer: DecisionAnswer, note: string): Promise<void> {
    const { agent } = this.#deps.ports;
    switch (answer.kind) {
      case 'question':
        return agent.answerQuestion(chatId, partId, answer.answers);
      case 'dismiss':
        return agent.dismissQuestion(chatId, partId);
      case 'permission':
        return agent.answerPermission(chatId, partId, answer.decision, note);
    }
  }

  #stopHolding(id: string): HeldAnswer | undefined {
    const held = this.#held.get(id);
    clearTimeout(held?.timer);
    this.#held.delete(id);
    return held;
  }

  #showHeld(id: string, ...entry: readonly HeldDecision[]): void {
    this.#deps.store.patch(({ decisionsHeld }) => ({
      decisionsHeld: [...decisionsHeld.filter(held => held.id !== id), ...entry],
    }));
  }

  #reachable(target: Target): boolean {
    return targetReachable(target, this.#deps.store.get().remoteConnections);
  }

  #reachableOrReport(target: Target): boolean {
    if (this.#reachable(target)) return true;
    this.#deps.toasts.report(disconnected());
    return false;
  }
}

function requestKey(chatId: string, partId: string): string {
  return JSON.stringify([chatId, partId]);
}

function disconnected(): VerdalError {
  return new VerdalError('remote-server-disconnected');
}
