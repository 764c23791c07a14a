import { PROVIDER_ID } from '../../opencode/config/router-provider.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';

/**
 * Has the engine sum up the conversation: from then on the model sees only the summary. The end of
 * the engine's turn settles the chat.
 */
export async function compactChat(
  context: AgentContext,
  environment: Pick<AgentEnvironment, 'idleSession'>,
  chatId: string,
): Promise<void> {
  const mark = context.stopMark(chatId);
  const { env, sid, directory } = await environment.idleSession(chatId);
  if (!context.unstopped(mark)) return;
  context.assertCurrent(env);
  const chat = context.chat(chatId);
  if (!chat) throw new Error('unknown chat');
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
  if (failure === undefined || !context.unstopped(mark)) return;
  if (context.isCurrent(env) && context.chat(chatId)?.status === 'running') {
    context.patchChat(chatId, { status: chat.status });
  }
  throw new Error(`compaction failed: ${JSON.stringify(failure).slice(0, 200)}`);
}
