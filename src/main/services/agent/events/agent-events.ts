/** Decides what follows from each thing that the engine reports of its sessions. */
import { notAvailable } from '../../../core/not-available.ts';
import type { EngineEvent } from '../../opencode/engine-records.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentApprovals } from '../approvals/agent-approvals.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';

export class AgentEvents {
  constructor(_context: AgentContext, _sessions: AgentSessions, _approvals: AgentApprovals) {}

  /** Never waits. Throws when the event is incomplete, and has changed nothing then. */
  handle(_event: EngineEvent): void {
    throw notAvailable('agent events');
  }
}
