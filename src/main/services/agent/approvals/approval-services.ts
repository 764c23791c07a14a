import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../running-environment.ts';
import type { SessionState } from '../session-state.ts';

/** Where a chat works, as the engine sees it. */
export interface ChatDirectories {
  directoryOf(env: RunningEnvironment, chatId: string, create?: boolean): Promise<string>;
}

/** What all kinds of approvals share. */
export interface ApprovalServices {
  readonly context: AgentContext;
  readonly directories: ChatDirectories;
  /** Publishes the feed of a session anew. */
  readonly rebuild: (sessionId: string) => void;
  /** Lets the chat count as running again when nothing else waits for the user. */
  readonly resume: (root: SessionState) => void;
}
