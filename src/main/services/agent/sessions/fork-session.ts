/** Forks the engine's session of a chat where the messages end that its copy has taken over. */
import type { ChatForkOf, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { isSettingsMessage, turnsOf } from '../../opencode/feed/feed-turns.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { loadHistory, readHistory } from './engine-history.ts';
import { keepPendingDelete } from './pending-deletes.ts';
import { newSessionState } from './session-state.ts';

export interface SessionFork {
  readonly env: RunningEnvironment;
  readonly chatId: string;
  readonly source: ChatForkOf;
  readonly sourceDirectory: string;
  readonly copied: readonly MessageRecord[];
  /** In which the new session is to work. */
  readonly directory: string;
}

/** The new session; null when the conversation has to go as text. */
export async function forkEngineSession(
  context: AgentContext,
  fork: SessionFork,
): Promise<string | null> {
  const { env, source, sourceDirectory, directory } = fork;
  const { client } = env.runtime;
  const asText = (reason: string) => {
    context.options.log(`fork of ${source.sessionId}${reason}; the conversation goes as text`);
    return null;
  };
  const boundary = await forkBoundary(context, fork);
  context.assertCurrent(env);
  if (!boundary) return asText(': history boundary unavailable');
  const { data, error } = await client.session.fork({
    sessionID: source.sessionId,
    directory: sourceDirectory,
    ...boundary,
  });
  if (!data?.id) {
    context.assertCurrent(env);
    return asText(` failed: ${JSON.stringify(error ?? null).slice(0, 200)}`);
  }
  // The engine leaves a fork in the folder of its source, whatever folder it is asked for.
  const moved = await client.experimental.controlPlane.moveSession({
    sessionID: data.id,
    destination: { directory },
  });
  if (moved.response?.ok && context.isCurrent(env)) return data.id;
  keepPendingDelete(context.options.store, fork.chatId, data.id);
  context.assertCurrent(env);
  return asText(` failed: ${JSON.stringify(moved.error ?? null).slice(0, 200)}`);
}

/** The first message that the fork leaves out, if any; null when the source has another history. */
async function forkBoundary(
  { options }: AgentContext,
  { env, source, sourceDirectory, copied }: SessionFork,
): Promise<{ readonly messageID?: string } | null> {
  const { data = [] } = await env.runtime.client.session.messages({
    sessionID: source.sessionId,
    directory: sourceDirectory,
  });
  const history = newSessionState(source.chatId);
  loadHistory(history, readHistory(data, options.log), new Map(), new Map());
  const turns = turnsOf(history);
  const asked = turns.flatMap(({ user }) =>
    user && !isSettingsMessage(history, user.id) ? user.id : [],
  );
  const copiedIds = copied.map(({ id }) => id);
  const copiedRequests = copied.filter(({ role }) => role === 'user');
  if (copiedRequests.some(({ id }, index) => asked[index] !== id)) return null;
  const last = turns.findLastIndex(({ user, answers }) =>
    [user, ...answers].some(message => message && copiedIds.includes(message.id)),
  );
  const next = turns[last + 1]?.user;
  return next ? { messageID: next.id } : {};
}
