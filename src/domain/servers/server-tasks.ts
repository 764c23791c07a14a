/** Tasks that run on servers: their settings, their models, and what tells them from local ones. */
import type { ChatRecord } from '../chats/chat-records.ts';
import { executionTargetOf, type TaskSettings } from '../tasks/task-settings.ts';

/** The projects of a server that is connected directly. */
export const DIRECT_PROJECTS_DIRECTORY = '/var/lib/tarn-verdal/projects';
/** Where tasks work on a managed server. */
export const MANAGED_WORKSPACE_DIRECTORY = '/workspace';

export interface TaskServer {
  readonly kind: 'opencode' | 'supervisor' | 'cloud';
  readonly isolation: 'unverified' | 'bubblewrap' | 'firecracker';
}

/** What of a server, saved here or listed by the account, tells whose it is. */
export interface ServerOwnership {
  readonly managed?: string | undefined;
  readonly kind?: string | undefined;
  readonly workspaceId?: string | undefined;
}

/** Binds a chat to a session of the engine on a server. */
export interface RemoteSessionBinding {
  readonly chatId: string;
  readonly connectionId: string;
  readonly sessionId: string;
  readonly directory: string;
  /** Null on a server that is connected directly. */
  readonly environmentId: string | null;
  readonly generation: number;
  readonly taskScopeId?: string;
}

/** Whether the server itself keeps the messages that wait for the task's agent. */
export function isQueuedOnServer({ settings }: Pick<ChatRecord, 'settings'>): boolean {
  const target = executionTargetOf(settings);
  return target.kind === 'remote' && target.environmentId !== undefined;
}

/** The settings with which the task runs on that server. */
export function serverTaskSettings(settings: TaskSettings, server: TaskServer): TaskSettings {
  return {
    ...settings,
    isolation: isolationOn(server),
    network: { mode: 'full', allowlist: [] },
    tools: { ...settings.tools, computerUse: false, documents: false },
  };
}

function isolationOn({ kind, isolation }: TaskServer): TaskSettings['isolation'] {
  if (kind === 'opencode') return 'none';
  return isolation === 'firecracker' ? 'vm' : 'process';
}

/** Whether a task that is running on this computer works in a folder that `overlaps` finds. */
export function localTaskHoldsFolder(
  busyChats: readonly Pick<ChatRecord, 'deletedAt' | 'folder' | 'settings'>[],
  overlaps: (folder: string) => boolean,
): boolean {
  return busyChats.some(({ deletedAt, folder, settings }) => {
    if (deletedAt || executionTargetOf(settings).kind !== 'local') return false;
    const folders = [folder, ...settings.folders.map(({ path }) => path)];
    return folders.some(path => path && overlaps(path));
  });
}

/** Whether the server belongs to the managed cloud. */
export function isTarnCloud(server: ServerOwnership | null | undefined): boolean {
  if (!server) return false;
  return server.managed === 'tarn-cloud' || server.kind === 'cloud' || Boolean(server.workspaceId);
}

export function cloudServersFirst<Server extends ServerOwnership>(
  servers: readonly Server[],
): readonly Server[] {
  return [...servers.filter(isTarnCloud), ...servers.filter(server => !isTarnCloud(server))];
}

/** The project of a server in which the path lies: the innermost one. */
export function projectForDirectory<Project extends { readonly directory: string }>(
  projects: readonly Project[],
  path: string,
): Project | null {
  if (!path.startsWith('/') || path.includes('\0') || path.split('/').includes('..')) return null;
  const holding = projects.filter(({ directory }) => {
    const folder = directory.replace(/\/$/, '');
    return path === directory || path === folder || path.startsWith(`${folder}/`);
  });
  return holding.toSorted((a, b) => b.directory.length - a.directory.length)[0] ?? null;
}

/** A chat made elsewhere may name its model without the provider. */
export function serverModelFor<
  Model extends { readonly providerId: string; readonly modelId: string },
>(models: readonly Model[], id: string): Model | undefined {
  return (
    models.find(({ providerId, modelId }) => `${providerId}/${modelId}` === id) ??
    models.find(({ modelId }) => modelId === id)
  );
}

export function sameRemoteSessionBinding(
  one: RemoteSessionBinding,
  other: RemoteSessionBinding,
): boolean {
  return (
    one.chatId === other.chatId &&
    one.connectionId === other.connectionId &&
    one.directory === other.directory &&
    one.sessionId === other.sessionId &&
    one.environmentId === other.environmentId &&
    one.generation === other.generation
  );
}
