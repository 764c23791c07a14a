/** The folders of a chat: which it belongs to, how its paths look from this computer, which it loses. */

import { resolve } from 'node:path';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { canonicalPath, isInside, isInsideAny } from '../../files/paths.ts';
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

/** The settings with none of these folders, nor anything inside them, be it by a link. */
export function withoutFolders(settings: TaskSettings, withdrawn: readonly string[]): TaskSettings {
  const folders = settings.folders.filter(
    ({ path }) => !isInsideAny(path, withdrawn) && !isInsideAny(canonicalPath(path), withdrawn),
  );
  return folders.length === settings.folders.length ? settings : { ...settings, folders };
}
