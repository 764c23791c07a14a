import type { AgentContext, ChatSession } from '../agent-context.ts';

/** The chat's own session to which this one leads; null for a session that no chat here knows. */
export function rootOf(context: AgentContext, sessionId: string): ChatSession | null {
  const sid = context.rootIdOf(sessionId);
  const state = sid === null ? undefined : context.sessions.get(sid);
  return sid !== null && state ? { sid, state } : null;
}
