/** Finds programs by their names, as the user's own shell would. */
import { accessSync, constants, statSync } from 'node:fs';
import { access, stat } from 'node:fs/promises';
import { posix, win32 } from 'node:path';

/** The folders in which programs are looked for. A relative one could be anybody's. */
export function searchFolders(
  env: NodeJS.ProcessEnv = process.env,
  platform: NodeJS.Platform = process.platform,
): readonly string[] {
  const { delimiter, isAbsolute } = platform === 'win32' ? win32 : posix;
  return (env.PATH ?? env.Path ?? '').split(delimiter).filter(isAbsolute);
}

/** Whether the user may start what lies there. */
export async function isProgram(path: string): Promise<boolean> {
  try {
    await access(path, constants.X_OK);
    return (await stat(path)).isFile();
  } catch {
    return false;
  }
}

export function isProgramSync(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}
