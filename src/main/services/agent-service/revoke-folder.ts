import type { ChatRecord } from '../../../domain/chat-records.ts';
import type { TaskFolder } from '../../../domain/task-settings.ts';
import type { AgentContext } from '../agent/agent-context.ts';
import type { AgentEnvironment } from '../agent/environment/agent-environment.ts';
import { isInside } from '../files/paths.ts';

/** Takes the folder from these chats. An environment that has it ends at once, with its tasks. */
export async function revokeFolder(
  context: AgentContext,
  environment: Pick<AgentEnvironment, 'isStarting' | 'teardown'>,
  folder: string,
  chats: readonly ChatRecord[],
): Promise<void> {
  const stays = ({ path }: TaskFolder) => !isInside(path, folder);
  for (const { id, settings } of chats) {
    if (settings.folders.every(stays)) continue;
    context.patchChat(id, { settings: { ...settings, folders: settings.folders.filter(stays) } });
    // They were given while the chat had the folder.
    for (const state of context.sessions.values()) {
      if (state.chatId === id) state.remembered.clear();
    }
  }
  const isUsed = context.env && !context.env.settings.folders.every(stays);
  if (isUsed || environment.isStarting()) await environment.teardown();
}
