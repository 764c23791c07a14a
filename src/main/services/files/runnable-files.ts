/** Programs whose names don't give them away: some desktops run them when asked to open them. */
import { openInside, readStart } from './guarded-open.ts';

const MAY_RUN = 0o111n;

/** In hexadecimal: a script's "#!", and the marks of the programs of Linux, macOS and Windows. */
const PROGRAM_START = /^(?:2321|7f454c46|c[ef]faedfe|cafebabe|4d5a)/;

/** The permission alone says little: on some disks every file has it. */
export async function isRunnable(file: string, roots: readonly string[]): Promise<boolean> {
  const { opened } = await openInside(file, roots);
  if (!opened) return false;
  await using handle = opened.handle;
  if ((opened.stat.mode & MAY_RUN) === 0n) return false;
  return PROGRAM_START.test((await readStart(handle, 4)).toString('hex'));
}
