import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { AgentContext } from '../agent-context.ts';
import { memoryScopes } from '../chats/chat-folders.ts';
import { permissionRootAliases } from '../environment/environment-folders.ts';

/** The folders that a chat's agent may use, under all the names by which it can mean them. */
export function grantedRoots(context: AgentContext, chat: ChatRecord): readonly string[] {
  const { options, env } = context;
  const { memory } = options;
  const folders = [
    ...chat.settings.folders.map(({ path }) => path),
    ...(memory ? memoryScopes(chat).map(scope => memory.directory(scope)) : []),
    context.workFolder(chat.id),
  ];
  return permissionRootAliases(folders, env?.driver ?? null);
}
