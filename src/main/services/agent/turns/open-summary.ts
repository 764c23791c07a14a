import { openSummary } from '../../opencode/feed/open-summary.ts';
import type { AgentContext } from '../agent-context.ts';
import type { EngineSession } from '../sessions/engine-session.ts';
import type { SessionState } from '../sessions/session-state.ts';

/** The engine refuses while the session is at work: there the summary goes on. */
export async function dropOpenSummary(
  context: AgentContext,
  { env, sessionID, directory }: EngineSession,
  history: Pick<SessionState, 'order' | 'messages' | 'parts'>,
): Promise<void> {
  const { session } = env.runtime.client;
  const { signal } = env.eventsAbort;
  for (const messageID of openSummary(history)) {
    const dropping = session.deleteMessage(
      { sessionID, directory, messageID },
      { signal, throwOnError: true },
    );
    await context.quiet(`open summary of ${sessionID}`, dropping);
  }
}
