/** Whose call has just reached the application's tools: all chats come with the same token. */
import { canonicalPath } from '../../files/paths.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';

/**
 * The chat whose agents use this tool session of the host bridge. Every chat works in a folder of its
 * own, and the engine tells the folder of each tool session.
 */
export async function callerSession(
  context: AgentContext,
  toolSession: string,
): Promise<ChatSession | null> {
  const { env, options } = context;
  const bridge = options.hostBridge();
  if (!env || !bridge) return null;
  const told = await context.quiet('caller of a tool', bridge.folderOf(toolSession));
  if (told === null || !context.isCurrent(env)) return null;
  const folder = canonicalPath(told);
  const [chatId] = [...env.dirs].find(([, own]) => canonicalPath(own) === folder) ?? [];
  return chatId === undefined ? null : context.sessionOf(chatId);
}

/** The own session of the only chat at work; null when it isn't the only one. */
export function soleActiveSessionId(context: AgentContext): string | null {
  const active = [...context.chatToSession].filter(
    ([chatId, sid]) => context.sessions.has(sid) && context.isChatBusy(chatId),
  );
  const [only] = active;
  return only && active.length === 1 ? only[1] : null;
}
