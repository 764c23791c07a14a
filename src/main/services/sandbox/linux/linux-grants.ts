/** Which folders the process sandbox of Linux may be given. */
import { join, relative } from 'node:path/posix';
import { isMemoryDirectory } from '../../../../domain/memory/memory-files.ts';
import { realPlace } from '../../files/paths.ts';
import { folderScopesOverlap, writesProfileDotEntry } from '../folder-grants.ts';
import { isUnderPosix } from '../guest-paths.ts';
import type { Mount } from '../sandbox-driver.ts';

const CLOSED_ROOTS = ['/run', '/var/run', '/proc', '/sys', '/dev'];
const SHARED_FOLDERS = ['/tmp', '/var/tmp'];

/** The engine's own folders in the home folder of the sandbox. */
export const ENGINE_DATA = '.local/share/opencode';
export const ENGINE_CACHE = '.cache/opencode';

/** The folders of this computer that no sandbox may get, or none may write to. */
export interface LinuxGrantScope {
  readonly homeDir: string;
  /** Holds the sockets of the user's session; null when the system has none. */
  readonly runtimeDir: string | null;
  /** The profile's folder. */
  readonly dataDir: string;
  /** Where the sandbox keeps its own files. */
  readonly sandboxDir: string;
}

/** The same folders under their real paths, where links lead to them. */
function realScope({ homeDir, runtimeDir, dataDir, sandboxDir }: LinuxGrantScope): LinuxGrantScope {
  return {
    homeDir: realPlace(homeDir),
    runtimeDir: runtimeDir && realPlace(runtimeDir),
    dataDir: realPlace(dataDir),
    sandboxDir: realPlace(sandboxDir),
  };
}

/** The application itself grants the agent's memory, which lies in its own data. */
export function assertMountGrantable(
  { hostPath, mode }: Pick<Mount, 'hostPath' | 'mode'>,
  named: LinuxGrantScope,
): void {
  const scopes = [named, realScope(named)];
  if (scopes.some(({ dataDir }) => isMemoryDirectory(relative(dataDir, hostPath)))) return;
  for (const scope of scopes) assertGrantable(hostPath, mode, scope);
}

function assertGrantable(path: string, mode: Mount['mode'], scope: LinuxGrantScope): void {
  const { homeDir, runtimeDir, sandboxDir } = scope;
  const refused = `${path} cannot be granted to the Linux process sandbox`;
  const closed = runtimeDir === null ? CLOSED_ROOTS : [...CLOSED_ROOTS, runtimeDir];
  const socketHolders = [homeDir, ...SHARED_FOLDERS, ...closed];
  if (
    closed.some(root => isUnderPosix(path, root)) ||
    socketHolders.some(holder => isAncestorOrSelf(path, holder))
  ) {
    throw new Error(
      `${refused}: it holds other programs' sockets (ssh-agent, Docker, D-Bus, X11), which a read-only grant does not close; grant a folder inside it instead`,
    );
  }
  if (folderScopesOverlap(path, sandboxDir, (child, parent) => isAncestorOrSelf(parent, child))) {
    throw new Error(`${refused}: it overlaps the sandbox's own directory (${sandboxDir})`);
  }
  const engineFolders = [ENGINE_DATA, ENGINE_CACHE].map(folder => join(homeDir, folder));
  if (engineFolders.some(folder => isAncestorOrSelf(path, folder))) {
    throw new Error(
      `${refused}: the agent engine keeps its own files there (${engineFolders.join(', ')}); grant a folder inside it instead`,
    );
  }
  if (isUnderPosix(path, homeDir) && writesProfileDotEntry(mode, relative(homeDir, path))) {
    throw new Error(
      `${refused} for writing: programs outside the sandbox run code from there (shell configs, ~/.local/bin, ~/.config); grant it read-only or a folder elsewhere`,
    );
  }
}

function isAncestorOrSelf(parent: string, child: string): boolean {
  return parent === '/' || isUnderPosix(child, parent);
}
