/**
 * A summary of the conversation that was cut off. The engine would make up for it first, and take that
 * for the answer to the next message.
 */
import type { AgentContext } from '../agent-context.ts';
import type { EngineSession } from '../sessions/engine-session.ts';
import type { SessionState } from '../sessions/session-state.ts';

type History = Pick<SessionState, 'order' | 'messages' | 'parts'>;

/** The engine refuses while the session is at work: there the summary goes on. */
export async function dropOpenSummary(
  context: AgentContext,
  { env, sessionID, directory }: EngineSession,
  history: History,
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

/** The ids of the request for it and of what there is of it. */
function openSummary({ order, messages, parts }: History): readonly string[] {
  const finished = order.findLastIndex(id => {
    const message = messages.get(id);
    return message?.role === 'assistant' && Boolean(message.finish);
  });
  const open = order.slice(finished + 1);
  const isRequest = (id: string) => parts.get(id)?.some(({ type }) => type === 'compaction');
  if (!open.some(isRequest)) return [];
  return open.filter(id => isRequest(id) || messages.get(id)?.summary === true);
}
