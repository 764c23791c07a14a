/** Follows what an environment's engine reports, for as long as the environment runs. */
import { notAvailable } from '../../../core/not-available.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../running-environment.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import type { AgentEvents } from './agent-events.ts';

export interface EventPumpServices {
  readonly context: AgentContext;
  readonly sessions: AgentSessions;
  readonly events: AgentEvents;
}

/** Completes when the environment ends; never fails. Started once the environment is published. */
export async function pumpEvents(
  _env: RunningEnvironment,
  _services: EventPumpServices,
): Promise<void> {
  throw notAvailable('agent events');
}
