/** Whose call has just reached the application's tools: all chats come with the same token. */
import { canonicalPath } from '../../files/paths.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';

/** The chat whose agents use this tool session of the host bridge. */
export async function callerSession(
  context: AgentContext,
  toolSession: string,
): Promise<ChatSession | null> {
  const bridge = context.options.hostBridge();
  return bridge ? sessionIn(context, () => bridge.folderOf(toolSession)) : null;
}

/** Every chat works in a folder of its own, and the engine tells the folder of each connection. */
export async function sessionIn(
  context: AgentContext,
  folderOfCaller: () => Promise<string>,
): Promise<ChatSession | null> {
  const { env } = context;
  if (!env) return null;
  const told = await context.quiet('caller of a tool', folderOfCaller());
  if (told === null || !context.isCurrent(env)) return null;
  const folder = canonicalPath(told);
  const [chatId] = [...env.dirs].find(([, own]) => canonicalPath(own) === folder) ?? [];
  return chatId === undefined ? null : context.sessionOf(chatId);
}
