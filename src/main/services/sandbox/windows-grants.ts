/** Which folders a sandbox on Windows may be given. Paths are compared as text; no disk is read. */
import { win32 } from 'node:path';
import { isMemoryDirectory } from '../../../domain/memory/memory-files.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { isInside } from '../files/paths.ts';
import { folderScopesOverlap, writesProfileDotEntry } from './folder-grants.ts';
import { hasControlCharacters } from './guest-paths.ts';
import type { Mount } from './sandbox-driver.ts';
import { windowsSystemDir } from './windows-command-line.ts';

const WINDOWS_PATH = /^[a-z]:[\\/]/i;
const DRIVE_ROOT = /^[a-z]:\\?$/i;
const PROCESS_SANDBOX = 'Windows process sandbox';
const PROGRAM_DIRS = ['ProgramFiles', 'ProgramFiles(x86)', 'ProgramData', 'ALLUSERSPROFILE'];
const SHELL_PROFILE_DIRS = ['WindowsPowerShell', 'PowerShell'];

/** The folders of this computer that no sandbox may get, or none may write to. */
export interface GrantScope {
  readonly dataDir: string;
  readonly profileDir: string | null;
  readonly windowsDir: string;
  readonly programDirs: readonly string[];
  readonly documentsDirs: readonly string[];
}

/** Gives the path as Windows reads it. */
export function assertWindowsPath(path: string, role = 'path'): string {
  if (!WINDOWS_PATH.test(path) || hasControlCharacters(path)) {
    const rule = 'must be an absolute Windows path without control characters';
    throw new Error(`${role} ${rule}: ${JSON.stringify(path)}`);
  }
  // Windows ignores dots and blanks at the end of a name: "C:\Windows." is "C:\Windows".
  const normal = win32.normalize(path.replace(/([^\\/. ])[. ]+(?=[\\/]|$)/g, '$1'));
  return normal.length > 3 ? normal.replace(/\\+$/, '') : normal;
}

export function grantScopeFromEnv(host: NodeJS.ProcessEnv, dataDir: string): GrantScope {
  const profileDir = windowsPathOf(host.USERPROFILE);
  return {
    dataDir: windowsPathOf(dataDir) ?? dataDir,
    profileDir,
    windowsDir: windowsPathOf(windowsSystemDir(host)) ?? 'C:\\Windows',
    programDirs: PROGRAM_DIRS.flatMap(name => windowsPathOf(host[name]) ?? []),
    documentsDirs: profileDir
      ? [win32.join(profileDir, 'Documents'), win32.join(profileDir, 'OneDrive', 'Documents')]
      : [],
  };
}

/** Takes a path that `assertWindowsPath` gave. */
function assertGrantableWindows(
  path: string,
  mode: Mount['mode'],
  scope: GrantScope,
  place = PROCESS_SANDBOX,
): void {
  if (DRIVE_ROOT.test(path)) {
    const message = 'A drive root cannot be granted. Choose a folder on that drive.';
    throw new VerdalError('sandbox-windows-drive-root', message);
  }
  const refusal = refusalOf(path, scope);
  if (refusal) throw new Error(`${path} cannot be granted to the ${place}: ${refusal}`);
  const writeRefusal = mode === 'rw' && writeRefusalOf(path, scope);
  if (!writeRefusal) return;
  throw new Error(`${path} cannot be granted to the ${place} for writing: ${writeRefusal}`);
}

/** The application itself grants the agent's memory, which lies in its own data. */
export function assertMountGrantable(
  { hostPath, mode }: Pick<Mount, 'hostPath' | 'mode'>,
  scope: GrantScope,
  dataDir: string,
  place = PROCESS_SANDBOX,
): void {
  const data = assertWindowsPath(dataDir, 'data dir');
  if (isMemoryDirectory(win32.relative(data, hostPath))) return;
  assertGrantableWindows(hostPath, mode, scope, place);
}

function refusalOf(path: string, scope: GrantScope): string | null {
  const { dataDir, profileDir, windowsDir } = scope;
  if (overlaps(path, dataDir)) {
    return `it overlaps the app's own data (${dataDir}); grant a folder outside it`;
  }
  const content =
    "user profile (keys, Startup, other apps' data); grant a folder inside it instead";
  if (/^[a-z]:\\+users(?:\\+[^\\]+)?$/i.test(path)) return `it holds a whole ${content}`;
  if (overlaps(path, windowsDir)) return `it overlaps Windows itself (${windowsDir})`;
  if (profileDir && isInside(profileDir, path, 'win32')) return `it holds the whole ${content}`;
  return null;
}

function writeRefusalOf(path: string, scope: GrantScope): string | null {
  const elsewhere = 'grant it read-only or a folder elsewhere';
  const protectedDir = writeProtected(scope).find(({ folder }) => overlaps(path, folder));
  if (protectedDir) return `${protectedDir.reason}; ${elsewhere}`;
  const { profileDir } = scope;
  const isInProfile = profileDir !== null && isInside(path, profileDir, 'win32');
  const pathInHome = isInProfile ? win32.relative(profileDir, path) : null;
  if (!writesProfileDotEntry('rw', pathInHome)) return null;
  return `the profile's dot entries are configs other programs run outside the sandbox (.gitconfig, .wslconfig, .aws); ${elsewhere}`;
}

function writeProtected({ profileDir, programDirs, documentsDirs }: GrantScope) {
  const ofProfile = profileDir
    ? [
        {
          folder: win32.join(profileDir, 'AppData'),
          reason: 'per-user Startup and the settings of other apps live in AppData',
        },
        { folder: win32.join(profileDir, '.ssh'), reason: 'the SSH keys live there' },
      ]
    : [];
  const ofPrograms = programDirs.map(folder => ({
    folder,
    reason: `programs outside the sandbox run from there (${folder})`,
  }));
  const ofShells = documentsDirs.flatMap(documents =>
    SHELL_PROFILE_DIRS.map(name => ({
      folder: win32.join(documents, name),
      reason: 'PowerShell profiles written there run in the user shells, outside the sandbox',
    })),
  );
  return [...ofProfile, ...ofPrograms, ...ofShells];
}

function overlaps(one: string, other: string): boolean {
  return folderScopesOverlap(one, other, (child, parent) => isInside(child, parent, 'win32'));
}

/** Null for what is no path of Windows. */
export function windowsPathOf(value: string | undefined): string | null {
  try {
    return value ? assertWindowsPath(value) : null;
  } catch {
    return null;
  }
}
