import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import type { AgentUndo } from '../undo/agent-undo.ts';

export interface TurnServices {
  readonly context: AgentContext;
  readonly prompt: AgentPrompt;
  readonly approvals: AgentApprovals;
  readonly sessions: AgentSessions;
  readonly environment: AgentEnvironment;
  readonly undo: Pick<AgentUndo, 'prepareSnapshots' | 'snapshotBeforeRequest' | 'dropRedo'>;
}
