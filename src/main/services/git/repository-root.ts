import { lstat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';

/** The nearest folder, from the given one upwards, that is a working copy; null in none. */
export async function repoRoot(dir: string): Promise<string | null> {
  for (let folder = resolve(dir); ; folder = dirname(folder)) {
    const mark = await lstat(join(folder, '.git')).catch(() => null);
    // Linked working copies and submodules have a file there.
    if (mark?.isDirectory() || mark?.isFile()) return folder;
    if (folder === dirname(folder)) return null;
  }
}
