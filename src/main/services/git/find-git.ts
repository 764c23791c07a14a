import { join } from 'node:path';
import { isProgram, searchFolders } from '../../../shared/node/search-path.ts';

const PROGRAM = process.platform === 'win32' ? 'git.exe' : 'git';

let found: string | undefined;

/**
 * The user's own git; null when none is installed. Looked up here because the system would also
 * take one from the folder in which it is to run, which may be anybody's.
 */
export async function findGit(): Promise<string | null> {
  if (found !== undefined && (await isProgram(found))) return found;
  found = undefined;
  for (const folder of searchFolders()) {
    const place = join(folder, PROGRAM);
    if (await isProgram(place)) {
      found = place;
      return place;
    }
  }
  return null;
}
