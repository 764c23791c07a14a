/**
 * The user's trash on Linux, as every desktop keeps it. Moving an item there is one step of this
 * process, so that a path through a folder which it holds open leads to no other item.
 */
import { randomUUID } from 'node:crypto';
import { lstat, mkdir, realpath, rename, rm, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { codeOf } from '../../shared/node/file-errors.ts';

/** False when the item lies on another volume, which has a trash of its own. */
export async function moveToHomeTrash(path: string): Promise<boolean> {
  const { dev } = await lstat(path);
  const trash = join(dataFolder(), 'Trash');
  const [files, notes] = [join(trash, 'files'), join(trash, 'info')];
  for (const folder of [files, notes]) await mkdir(folder, { recursive: true, mode: 0o700 });
  if ((await lstat(files)).dev !== dev) return false;
  const origin = join(await realpath(dirname(path)), basename(path));
  const name = await claimName(files, notes, origin);
  try {
    await rename(path, join(files, name));
    return true;
  } catch (error) {
    await rm(join(notes, `${name}.trashinfo`), { force: true });
    if (codeOf(error) === 'EXDEV') return false;
    throw error;
  }
}

function dataFolder(): string {
  const { XDG_DATA_HOME = '' } = process.env;
  return isAbsolute(XDG_DATA_HOME) ? XDG_DATA_HOME : join(homedir(), '.local/share');
}

/** The note that tells where an item came from also reserves its name in the trash. */
async function claimName(files: string, notes: string, origin: string): Promise<string> {
  const now = new Date();
  const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000);
  const note = [
    '[Trash Info]',
    `Path=${origin.split('/').map(encodeURIComponent).join('/')}`,
    `DeletionDate=${localTime.toISOString().slice(0, 19)}`,
    '',
  ].join('\n');
  for (let name = basename(origin); ; name = randomUUID()) {
    try {
      // Without a note, too, an item keeps its name.
      if (await lstat(join(files, name)).catch(() => null)) continue;
      await writeFile(join(notes, `${name}.trashinfo`), note, { flag: 'wx', mode: 0o600 });
      return name;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST' && codeOf(error) !== 'ENAMETOOLONG') throw error;
    }
  }
}
