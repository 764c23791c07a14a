import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { AgentContext } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';

/**
 * The folder to which the files of a request are relative. All sessions of a chat work in the same
 * one: where the request's own message is not known, the newest answer of the chat tells it.
 */
export function requestWorktree(
  context: AgentContext,
  root: SessionState,
  { sessionID, messageID }: EnginePermission,
): string | undefined {
  const asking = context.sessions.get(sessionID) ?? root;
  const own = worktreeOf(asking, messageID);
  if (own !== undefined) return own;
  for (const state of [asking, root]) {
    for (const id of state.order.toReversed()) {
      const worktree = worktreeOf(state, id);
      if (worktree !== undefined) return worktree;
    }
  }
  return undefined;
}

function worktreeOf({ messages }: SessionState, messageId: string): string | undefined {
  const message = messages.get(messageId);
  return message?.role === 'assistant' ? message.path?.root : undefined;
}
