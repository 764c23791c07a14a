/** The folders that an environment gets: those of its task, and those with the notes of its agents. */

import type { TaskFolder, TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { canonicalPath } from '../../files/paths.ts';
import { GUEST_MOUNT_ROOT, GUEST_WORK_DIR } from '../../sandbox/guest-paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentOptions } from '../agent-options.ts';

type Notes = Pick<AgentOptions, 'memory'>;

/** Null stands for the notes of all tasks, a folder for those of its project. */
export type MemoryScopes = readonly (string | null)[];

export async function prepareMemory({ memory }: Notes, scopes: MemoryScopes): Promise<void> {
  for (const scope of scopes) await memory?.prepare(scope);
}

export function mountedFolders(
  notes: Notes,
  { folders }: TaskSettings,
  scopes: MemoryScopes,
): readonly TaskFolder[] {
  return [...memoryFolders(notes, scopes).map(path => ({ path, mode: 'rw' as const })), ...folders];
}

/** Where the task's tool servers may work, under all the names by which they can be told to. */
export function toolFolders(
  notes: Notes,
  driver: SandboxDriver,
  { folders }: TaskSettings,
  scopes: MemoryScopes,
): readonly string[] {
  if (driver.capabilities.level === 'vm') return [GUEST_MOUNT_ROOT];
  const paths = [...folders.map(({ path }) => path), ...memoryFolders(notes, scopes)];
  return [...new Set(permissionRootAliases(paths, driver))];
}

/** Holds the work folders of the chats, as the engine sees it. */
export function engineWorkFolder({ capabilities, workdir }: SandboxDriver): string {
  return capabilities.id === 'host' ? workdir : GUEST_WORK_DIR;
}

function memoryFolders({ memory }: Notes, scopes: MemoryScopes): readonly string[] {
  return memory ? scopes.map(scope => memory.directory(scope)) : [];
}

/** The names under which the agent's requests may mean the granted folders. */
export function permissionRootAliases(
  folders: readonly string[],
  driver: Pick<SandboxDriver, 'guestPath'> | null,
): readonly string[] {
  return folders.flatMap(folder => [driver?.guestPath(folder) ?? folder, canonicalPath(folder)]);
}
