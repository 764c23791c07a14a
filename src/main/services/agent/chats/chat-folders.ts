/** Which folder of the user's a chat belongs to, and how its paths look from this computer. */
import { resolve } from 'node:path';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isInside } from '../../files/paths.ts';
import type { MappingContext } from '../../opencode/mapping/mapping-context.ts';
import type { AgentContext } from '../agent-context.ts';
import { connectorForTool } from '../permissions/connector-tools.ts';

/**
 * The chat's project, as long as its task may still use that folder. No other folder opens a
 * project's notes to the agent.
 */
export function grantedProjectFolder({
  folder,
  settings,
}: Pick<ChatRecord, 'folder' | 'settings'>): string | null {
  if (!folder) return null;
  const project = resolve(folder);
  return settings.folders.some(({ path }) => isInside(project, resolve(path))) ? folder : null;
}

/** Whose notes the agent sees: null stands for those of all tasks. */
export function memoryScopes(
  chat: Pick<ChatRecord, 'folder' | 'settings'> | null | undefined,
): readonly (string | null)[] {
  const project = chat ? grantedProjectFolder(chat) : null;
  return project === null ? [null] : [null, project];
}

export function mappingContext(context: AgentContext): MappingContext {
  return {
    hostPath: path => context.env?.driver.hostPath(path) ?? path,
    connectorTool(tool) {
      const found = connectorForTool(context, tool);
      return found && { name: found.connector.name, operation: found.operation };
    },
  };
}
