/** Hands questions to the user's own agents, and remembers which of them settles a project's. */
import { assertDecisionDelegation } from '../../domain/decisions/decision-rules.ts';
import { decisionScope } from '../../domain/decisions/decision-scopes.ts';
import type { Decision } from '../../domain/decisions/decisions.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ExecutionTarget } from '../../domain/tasks/task-settings.ts';
import { ownValue } from '../../shared/unknown-values.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { chatTarget } from '../tasks/task-places.ts';

export class DecisionAgents {
  readonly #deps: ControllerDeps;
  /** By scope: the one delegation under way that may still write its agent there. */
  readonly #pendingRule = new Map<string, symbol>();
  #disposed = false;

  constructor(deps: ControllerDeps) {
    this.#deps = deps;
  }

  async delegate(decision: Decision, agentId: string, remember: boolean): Promise<boolean> {
    if (this.#disposed) return false;
    const { id, folder, executionTarget } = decision;
    const scope = decisionScope(folder, executionTarget);
    const before = this.#ruleOf(scope);
    const token = Symbol('delegation');
    try {
      this.#assertAllowed(decision);
      if (remember) this.#pendingRule.set(scope, token);
      // The main process finds the agent in the saved settings.
      await this.#deps.flushSettings();
      if (this.#disposed) return false;
      this.#assertAllowed(decision);
      await this.#deps.ports.decisions.delegate(id, agentId);
      if (this.#pendingRule.get(scope) === token && this.#ruleOf(scope) === before) {
        this.remember(folder, agentId, executionTarget);
        await this.#deps.flushSettings();
      }
      return true;
    } catch (error) {
      this.#deps.toasts.report(error);
      return false;
    } finally {
      if (this.#pendingRule.get(scope) === token) this.#pendingRule.delete(scope);
    }
  }

  /** Without an agent the user answers again. */
  remember(folder: string | null, agentId: string | null, target?: ExecutionTarget | null): void {
    const scope = decisionScope(folder, target);
    this.#pendingRule.delete(scope);
    if (this.#ruleOf(scope) === agentId) return;
    const { [scope]: _, ...others } = this.#deps.store.get().settings.decisionAgents;
    this.#deps.patchSettings({
      decisionAgents: agentId === null ? others : { ...others, [scope]: agentId },
    });
  }

  dispose(): void {
    this.#disposed = true;
    this.#pendingRule.clear();
  }

  #ruleOf(scope: string): string | null {
    return ownValue(this.#deps.store.get().settings.decisionAgents, scope) ?? null;
  }

  #assertAllowed({ kind, chatId, executionTarget }: Decision): void {
    if (kind === 'permission') throw new VerdalError('decision-permission-user-only');
    assertDecisionDelegation(executionTarget);
    assertDecisionDelegation(chatTarget(this.#deps.store.get().chats, chatId));
  }
}
