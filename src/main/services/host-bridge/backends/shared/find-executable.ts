import { constants } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { posix, win32 } from 'node:path';

export type FindExecutable = (name: string, env?: NodeJS.ProcessEnv) => Promise<string | null>;

const DEFAULT_ENDINGS = '.EXE;.CMD;.BAT;.COM';

const lookups = new Map<string, Promise<string | null>>();

/**
 * The path of a program that the user may run. What was found stays known; what was missing is
 * looked for again, so that a program counts as soon as it is installed.
 */
export const findExecutable: FindExecutable = (name, env = process.env) => {
  const path = env.PATH ?? env.Path ?? '';
  const key = [process.platform, name, path, env.PATHEXT ?? ''].join(':');
  const known = lookups.get(key);
  if (known) return known;
  const lookup = locate(name, path, env.PATHEXT ?? DEFAULT_ENDINGS).then(found => {
    if (found === null && lookups.get(key) === lookup) lookups.delete(key);
    return found;
  });
  lookups.set(key, lookup);
  return lookup;
};

async function locate(name: string, path: string, pathExt: string): Promise<string | null> {
  const { delimiter, extname, isAbsolute, join } = process.platform === 'win32' ? win32 : posix;
  if (isAbsolute(name)) return (await isExecutable(name)) ? name : null;
  const hasEnding = process.platform !== 'win32' || extname(name) !== '';
  const endings = hasEnding ? [''] : pathExt.toLowerCase().split(';');
  // A relative folder could be anybody's.
  for (const folder of path.split(delimiter).filter(isAbsolute)) {
    for (const ending of endings) {
      const place = join(folder, name + ending);
      if (await isExecutable(place)) return place;
    }
  }
  return null;
}

async function isExecutable(path: string): Promise<boolean> {
  try {
    if (!(await stat(path)).isFile()) return false;
    await access(path, process.platform === 'win32' ? constants.R_OK : constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
