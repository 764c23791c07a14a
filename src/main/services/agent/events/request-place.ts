/** The requests of a chat's agents are kept with the chat's own session, whoever of them asks. */
import type { AgentContext, ChatSession } from '../agent-context.ts';
import type { CardPlace } from '../session-state.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';

export function rootOf(context: AgentContext, sessionId: string): ChatSession | null {
  const sid = context.rootIdOf(sessionId);
  const state = sid === null ? undefined : context.sessions.get(sid);
  return sid !== null && state ? { sid, state } : null;
}

/** What a subagent asks stands at the step of the chat's own agent that led to it. */
export function cardPlace(
  sessions: Pick<AgentSessions, 'delegatingStep'>,
  root: ChatSession,
  asking: string,
  own: CardPlace,
): CardPlace {
  if (asking === root.sid) return own;
  return sessions.delegatingStep(root.sid, root.state, asking) ?? { messageID: '' };
}
