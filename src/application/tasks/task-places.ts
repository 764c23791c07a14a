/** Where a task runs, and what changes in its settings when it goes elsewhere. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { withRouterModelPrefix } from '../../domain/tasks/task-defaults.ts';
import {
  type ExecutionTarget,
  NO_REMOTE_TOOLS,
  TASK_FOLDERS_MAX,
  type TaskSettings,
} from '../../domain/tasks/task-settings.ts';

export function runsLocally(target: ExecutionTarget | null | undefined): boolean {
  return target?.kind !== 'remote';
}

export function chatTarget(
  chats: readonly ChatRecord[],
  chatId: string,
): ExecutionTarget | undefined {
  return chats.find(({ id }) => id === chatId)?.settings.executionTarget;
}

export function targetReachable(
  target: ExecutionTarget | null | undefined,
  connections: readonly Pick<RemoteConnectionInfo, 'id' | 'status'>[],
): boolean {
  if (target?.kind !== 'remote') return true;
  return connections.some(({ id, status }) => id === target.connectionId && status === 'connected');
}

export function capTaskFolders(settings: TaskSettings): TaskSettings {
  const { folders } = settings;
  if (folders.length <= TASK_FOLDERS_MAX) return settings;
  return { ...settings, folders: folders.slice(0, TASK_FOLDERS_MAX) };
}

/** Servers isolate tasks themselves; the task's own choices come back with this computer. */
export function settingsForPlace(
  current: TaskSettings,
  executionTarget: ExecutionTarget,
  defaults: TaskSettings,
): TaskSettings {
  if (executionTarget.kind === 'remote') {
    return {
      ...current,
      executionTarget,
      modelId: withRouterModelPrefix(current.modelId),
      isolation: 'none',
      network: { mode: 'full', allowlist: [] },
      tools: NO_REMOTE_TOOLS,
    };
  }
  const { projectPath: _path, projectId: _id, ...rest } = defaults;
  const { projectPath, projectId, folders } = current;
  return {
    ...rest,
    ...(projectPath !== undefined && { projectPath }),
    ...(projectId !== undefined && { projectId }),
    folders,
    executionTarget,
  };
}
