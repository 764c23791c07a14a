/** The requests of a chat's agents are kept with the chat's own session, whoever of them asks. */
import type { ChatSession } from '../agent-context.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import type { CardPlace } from '../sessions/session-state.ts';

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
