import type { AgentContext } from '../agent-context.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { SessionState } from '../sessions/session-state.ts';

/** What all kinds of approvals share. */
export interface ApprovalServices {
  readonly context: AgentContext;
  readonly directories: Pick<AgentPrompt, 'directoryOf'>;
  /** Publishes the feed of a session anew. */
  readonly rebuild: (sessionId: string) => void;
  /** Lets the chat count as running again when nothing else waits for the user. */
  readonly resume: (root: SessionState) => void;
}
