import type { AgentContext } from '../agent-context.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';

export interface EventServices {
  readonly context: AgentContext;
  readonly sessions: AgentSessions;
  readonly approvals: AgentApprovals;
}

/**
 * Never waits, so that events take effect in their order. Throws when the properties are incomplete;
 * the engine also reports sessions that no chat here knows.
 */
export type EventHandler = (
  services: EventServices,
  properties: Readonly<Record<string, unknown>>,
) => void;
