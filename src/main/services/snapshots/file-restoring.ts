/**
 * Puts single files back. No version of a file is ever lost by it: only what another snapshot holds
 * is replaced or removed, and no link is ever passed through. It can be killed at any moment and
 * run again.
 */
import { lstatSync, renameSync, rmdirSync, rmSync, type Stats, symlinkSync } from 'node:fs';
import { posix } from 'node:path';
import { atomicTemporaryOf, writeFileAtomicSync } from '../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { readContent } from './folder-reading.ts';
import { objectId } from './objects/git-object.ts';
import type { ObjectStore } from './objects/object-store.ts';
import type { OpenFolder } from './open-folder.ts';
import { isSameRecord, LINK, type RecordedFile, recordedFile } from './recorded-files.ts';

export interface FileRestore {
  /** Its path in the folder. */
  readonly file: string;
  /** What it shall be; null when it shall be gone. */
  readonly wanted: RecordedFile | null;
  /** What a snapshot holds of it as it is now; null when nothing was there. */
  readonly kept: RecordedFile | null;
}

/** False when something else is there by now, or in the way: that stays. */
export function restoreFile(
  store: ObjectStore,
  root: OpenFolder,
  { file, wanted, kept }: FileRestore,
  maxBytes: number,
): boolean {
  if (!isPlainPath(file)) return false;
  using folders = new DisposableStack();
  const parent = parentOf(root, file, folders, wanted !== null);
  if (parent === null || parent === 'missing') return parent === 'missing' && wanted === null;
  const place = parent.entry(posix.basename(file));
  if (wanted && !kept) removeEmptyFolder(place);
  const stats = statsAt(place);
  const content = stats && readContent(place, stats, maxBytes);
  if (stats && !content) return false;
  const blob = content && ({ type: 'blob', data: content.data } as const);
  const now = blob && recordedFile(objectId(blob), content.stats);
  if (isSameRecord(now, wanted)) return true;
  if (!isSameRecord(now, kept)) return false;
  const assertUntouched = () => {
    if (!isSameState(statsAt(place), content?.stats ?? null)) throw new Error('file-just-changed');
  };
  if (wanted) write(place, wanted, contentIn(store, wanted), assertUntouched);
  else {
    assertUntouched();
    rmSync(place);
  }
  return true;
}

/** Removes the folders that were there only for the file. */
export function removeEmptied(root: OpenFolder, file: string, wanted: ReadonlySet<string>): void {
  const folder = posix.dirname(file);
  if (folder === '.' || wanted.has(`${folder}/`)) return;
  using folders = new DisposableStack();
  const parent = parentOf(root, folder, folders, false);
  if (!parent || parent === 'missing') return;
  if (removeEmptyFolder(parent.entry(posix.basename(folder)))) removeEmptied(root, folder, wanted);
}

function isPlainPath(file: string): boolean {
  return !posix.isAbsolute(file) && file.split('/').every(part => !['', '.', '..'].includes(part));
}

/** Null when a link or a file is in the way. */
function parentOf(
  root: OpenFolder,
  file: string,
  folders: DisposableStack,
  make: boolean,
): OpenFolder | 'missing' | null {
  let open = root;
  for (const name of file.split('/').slice(0, -1)) {
    if (make) open.makeFolder(name);
    const below = open.folder(name);
    if (!below) return statsAt(open.entry(name)) ? null : 'missing';
    open = folders.use(below);
  }
  return open;
}

function contentIn(store: ObjectStore, { id }: RecordedFile): Uint8Array {
  const data = store.read(id, 'blob');
  if (!data) throw new Error('snapshot-blob-unavailable');
  return data;
}

function write(
  place: string,
  { mode, permissions }: RecordedFile,
  data: Uint8Array,
  beforeRename: () => void,
): void {
  if (mode === LINK) {
    replaceByLink(place, data, beforeRename);
    return;
  }
  writeFileAtomicSync(place, data, {
    ...(permissions !== null && { mode: permissions }),
    beforeRename,
    anonymous: true,
    syncDirectory: false,
  });
}

function replaceByLink(place: string, target: Uint8Array, beforeRename: () => void): void {
  const temporary = atomicTemporaryOf(posix.join(posix.dirname(place), '.tarn-write'));
  symlinkSync(Buffer.from(target), temporary);
  try {
    beforeRename();
    renameSync(temporary, place);
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

/** One that isn't empty, or is no folder, stays. */
function removeEmptyFolder(place: string): boolean {
  try {
    rmdirSync(place);
    return true;
  } catch {
    return false;
  }
}

function statsAt(place: string): Stats | null {
  try {
    return lstatSync(place);
  } catch (error) {
    return tolerateMissing(error);
  }
}

function isSameState(one: Stats | null, other: Stats | null): boolean {
  if (!one || !other) return one === other;
  const parts = ['dev', 'ino', 'mode', 'size', 'mtimeMs', 'ctimeMs'] as const;
  return parts.every(part => one[part] === other[part]);
}
