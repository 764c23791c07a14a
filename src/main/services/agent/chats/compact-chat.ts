import { isBusy } from '../../../../domain/chats/chat-rules.ts';
import { PROVIDER_ID } from '../../opencode/config/router-provider.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import type { AgentUndo } from '../undo/agent-undo.ts';

export interface CompactionServices {
  readonly context: AgentContext;
  readonly environment: Pick<AgentEnvironment, 'idleSession'>;
  readonly sessions: Pick<AgentSessions, 'reloadSession'>;
  readonly undo: Pick<AgentUndo, 'dropRedo'>;
}

/**
 * Has the engine sum up the conversation: from then on the model sees only the summary. The end of
 * the engine's turn settles the chat.
 */
export async function compactChat(
  { context, environment, sessions, undo }: CompactionServices,
  chatId: string,
): Promise<void> {
  const mark = context.stopMark(chatId);
  const { env, sid, directory } = await environment.idleSession(chatId);
  // Nobody hears of the end of a session that this run has not read yet.
  const isKnown = context.sessions.has(sid) || (await sessions.reloadSession(chatId, sid));
  if (!context.unstopped(mark)) return;
  context.assertCurrent(env);
  const chat = context.chat(chatId);
  if (!chat) throw new Error('unknown chat');
  if (!isKnown) throw new Error('compaction failed: the conversation could not be read');
  if (isBusy(chat.status)) throw new Error('the agent is still answering');
  const state = context.sessions.get(sid);
  // An earlier stop says nothing of the summary, but a request that it has yet to reach needs it.
  if (state && !state.awaitsTurn) state.stopped = false;
  context.patchChat(chatId, { status: 'running' });
  const failure = await env.runtime.client.session
    .summarize({
      sessionID: sid,
      directory,
      providerID: PROVIDER_ID,
      modelID: chat.settings.modelId,
    })
    .then(({ error }) => error)
    .catch((error: unknown) => ({ name: String(error) }));
  if (failure === undefined && chat.revertedFrom) {
    // The engine has let go of what was taken back.
    context.patchChat(chatId, { revertedFrom: null });
    undo.dropRedo(chatId);
  }
  if (failure === undefined || !context.unstopped(mark)) return;
  if (context.isCurrent(env) && context.chat(chatId)?.status === 'running') {
    context.patchChat(chatId, { status: chat.status });
  }
  throw new Error(`compaction failed: ${JSON.stringify(failure).slice(0, 200)}`);
}
