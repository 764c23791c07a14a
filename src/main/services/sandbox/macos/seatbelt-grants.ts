/** Which folders the process sandbox of macOS may be given. Paths are compared as text. */
import { join, relative } from 'node:path/posix';
import { isInside } from '../../files/paths.ts';
import { folderScopesOverlap, writesProfileDotEntry } from '../folder-grants.ts';
import type { Mount } from '../sandbox-driver.ts';

const PROGRAM_DIRS = ['/Applications', '/opt/homebrew', '/usr/local'];

/** Takes real paths, spelled as the system spells them. */
export function assertGrantableMac(
  path: string,
  mode: Mount['mode'],
  homeDir: string,
  dataDir: string,
): void {
  const refused = `${path} cannot be granted to the macOS process sandbox`;
  if (path === '/' || isInside(homeDir, path, 'darwin')) {
    throw new Error(
      `${refused}: it holds the whole home folder (keys, cookies, other apps' data); grant a folder inside it instead`,
    );
  }
  if (overlaps(path, dataDir)) {
    throw new Error(
      `${refused}: it overlaps the app's own data (${dataDir}); grant a folder outside it`,
    );
  }
  if (mode !== 'rw' || !holdsLaunchedCode(path, homeDir)) return;
  throw new Error(
    `${refused} for writing: programs outside the sandbox run code from there (LaunchAgents, shell configs, installed apps); grant it read-only or a folder elsewhere`,
  );
}

function holdsLaunchedCode(path: string, homeDir: string): boolean {
  const pathInHome = isInside(path, homeDir, 'darwin') ? relative(homeDir, path) : null;
  const launchers = [join(homeDir, 'Library'), join(homeDir, 'Applications'), ...PROGRAM_DIRS];
  return (
    writesProfileDotEntry('rw', pathInHome) || launchers.some(folder => overlaps(path, folder))
  );
}

function overlaps(one: string, other: string): boolean {
  return folderScopesOverlap(one, other, (child, parent) => isInside(child, parent, 'darwin'));
}
