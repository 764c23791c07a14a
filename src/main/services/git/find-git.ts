import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { delimiter, isAbsolute, join } from 'node:path';

const PROGRAM = process.platform === 'win32' ? 'git.exe' : 'git';

let found: string | undefined;

/**
 * The user's own git; null when none is installed. Looked up here because the system would also
 * take one from the folder in which it is to run, which may be anybody's.
 */
export async function findGit(): Promise<string | null> {
  if (found !== undefined && (await isProgram(found))) return found;
  found = undefined;
  for (const place of searched(process.env.PATH ?? '')) {
    if (await isProgram(place)) {
      found = place;
      return place;
    }
  }
  return null;
}

function searched(path: string): readonly string[] {
  return path
    .split(delimiter)
    .filter(isAbsolute)
    .map(folder => join(folder, PROGRAM));
}

async function isProgram(place: string): Promise<boolean> {
  try {
    await access(place, constants.X_OK);
    return (await stat(place)).isFile();
  } catch {
    return false;
  }
}
