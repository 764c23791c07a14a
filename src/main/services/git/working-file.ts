/** Reads the files of a working copy, which whoever writes there may have replaced by links. */
import { lstat, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../../../shared/node/file-errors.ts';
import { type OpenedFile, openInside, readSizedFile } from '../files/guarded-open.ts';

export const MAX_FILE_BYTES = 1_000_000;

/** One state of a file: null where it is absent, "large" where nobody reads it. */
export type FileVersion = Uint8Array | 'large' | null;

const ABSENT: readonly unknown[] = ['ENOENT', 'ENOTDIR'];

/** Null when no regular file is there. The caller closes what it gets. */
async function openWorkingFile(root: string, filepath: string): Promise<OpenedFile | null> {
  const place = workingPlace(root, filepath);
  const entry = await entryAt(place);
  if (!entry?.isFile()) return null;
  const { opened } = await openInside(place, [await realpath(root)]);
  if (!opened) throw unreadableWorkingFile(filepath);
  return opened;
}

export async function workBytes(root: string, filepath: string): Promise<FileVersion> {
  const opened = await openWorkingFile(root, filepath);
  if (!opened) return null;
  await using handle = opened.handle;
  if (opened.stat.size > MAX_FILE_BYTES) return 'large';
  const bytes = await readSizedFile(handle, opened.stat.size);
  if (!bytes) throw unreadableWorkingFile(filepath);
  return bytes;
}

/** What stands at a path itself, be it a link; null when nothing does. */
export function entryAt(place: string) {
  return lstat(place).catch(error => {
    if (ABSENT.includes(codeOf(error))) return null;
    throw error;
  });
}

export function workingPlace(root: string, filepath: string): string {
  return join(root, ...filepath.split('/'));
}

function unreadableWorkingFile(filepath: string): Error {
  return new Error(`cannot safely read working tree file: ${filepath}`);
}
