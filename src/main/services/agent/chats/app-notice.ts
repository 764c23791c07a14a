import { APP_NOTE } from '../../../../domain/agent/agent-notes.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';

/** Tells an idle agent something without asking for an answer. False: it has to hear it otherwise. */
export async function appNotice(
  context: AgentContext,
  prompt: Pick<AgentPrompt, 'directoryOf' | 'promptSettings'>,
  chatId: string,
  text: string,
): Promise<boolean> {
  const { env } = context;
  const sessionID = context.chatToSession.get(chatId);
  const asked = context.chat(chatId);
  if (!env || !sessionID || !asked || !isListed(asked) || isTaken()) return false;
  const directory = await prompt.directoryOf(env, chatId);
  const chat = context.chat(chatId);
  if (!context.isCurrent(env) || !chat || isTaken()) return false;
  const { error } = await env.runtime.client.session.prompt({
    sessionID,
    directory,
    ...prompt.promptSettings(chat),
    noReply: true,
    parts: [{ type: 'text', synthetic: true, text: `${APP_NOTE} ${text}` }],
  });
  return error === undefined;

  /** With any message the engine lets go of what an undo took back, and the user may want it again. */
  function isTaken(): boolean {
    const isUndone = Boolean(context.chat(chatId)?.revertedFrom);
    return isUndone || context.isChatBusy(chatId) || context.sending.has(chatId);
  }
}
