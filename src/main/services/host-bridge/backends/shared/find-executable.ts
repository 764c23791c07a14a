import { extname, isAbsolute, join } from 'node:path';
import { isProgram, searchFolders } from '../../../../../shared/node/search-path.ts';

export type FindExecutable = (name: string, env?: NodeJS.ProcessEnv) => Promise<string | null>;

const DEFAULT_ENDINGS = '.EXE;.CMD;.BAT;.COM';

const lookups = new Map<string, Promise<string | null>>();

/**
 * The path of a program that the user may run. What was found stays known; what was missing is
 * looked for again, so that a program counts as soon as it is installed.
 */
export const findExecutable: FindExecutable = (name, env = process.env) => {
  const folders = searchFolders(env);
  const key = [name, ...folders, env.PATHEXT ?? ''].join(':');
  const known = lookups.get(key);
  if (known) return known;
  const lookup = locate(name, folders, env.PATHEXT ?? DEFAULT_ENDINGS).then(found => {
    if (found === null && lookups.get(key) === lookup) lookups.delete(key);
    return found;
  });
  lookups.set(key, lookup);
  return lookup;
};

async function locate(
  name: string,
  folders: readonly string[],
  pathExt: string,
): Promise<string | null> {
  if (isAbsolute(name)) return (await isProgram(name)) ? name : null;
  const hasEnding = process.platform !== 'win32' || extname(name) !== '';
  const endings = hasEnding ? [''] : pathExt.toLowerCase().split(';');
  for (const folder of folders) {
    for (const ending of endings) {
      const place = join(folder, name + ending);
      if (await isProgram(place)) return place;
    }
  }
  return null;
}
