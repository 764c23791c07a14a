/**
 * With one request the engine refuses all that are open in the same session. So a refusal is held
 * back until nothing else is open there that may still be allowed.
 */
import type { PermissionAction } from '../../../../domain/permissions/permission-rules.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { AgentContext } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { liveDecision } from './live-decision.ts';
import type { UserAnswer } from './permission-answer.ts';

export class HeldRefusals {
  readonly #context: AgentContext;
  readonly #refused = new WeakMap<EnginePermission, UserAnswer>();

  constructor(context: AgentContext) {
    this.#context = context;
  }

  hold(request: EnginePermission, refusal: UserAnswer): void {
    this.#refused.set(request, refusal);
  }

  /** The user's refusal, when it was held back. */
  of(request: EnginePermission | undefined): UserAnswer | null {
    return (request && this.#refused.get(request)) ?? null;
  }

  /** Tells whether there was a refusal. */
  forget(request: EnginePermission): boolean {
    return this.#refused.delete(request);
  }

  decisionOf(root: SessionState, request: EnginePermission): PermissionAction {
    return this.#refused.has(request) ? 'deny' : liveDecision(this.#context, root, request);
  }

  /** Whether something would be refused along with the request that may still be allowed. */
  wouldSpread(root: SessionState, request: EnginePermission): boolean {
    return besides(root, request).some(other => this.decisionOf(root, other) !== 'deny');
  }

  /** Those that are refused along with the request have no other way to bring the user's words. */
  notesWith(root: SessionState, request: EnginePermission, note: string): string {
    const others = besides(root, request).map(other => this.of(other)?.note ?? '');
    return [...others, note].filter(text => text.trim() !== '').join('\n');
  }
}

/** What else is open in the same session of the engine. */
function besides(root: SessionState, { id, sessionID }: EnginePermission) {
  return [...root.pending.values()].filter(
    other => other.id !== id && other.sessionID === sessionID,
  );
}
