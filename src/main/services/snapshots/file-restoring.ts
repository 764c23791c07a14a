/**
 * Puts single files back. No version of a file is ever lost by it: only what another snapshot holds
 * is replaced or removed, and no link is ever passed through. It can be killed at any moment and
 * run again.
 */
import { randomBytes } from 'node:crypto';
import {
  closeSync,
  fchmodSync,
  fsyncSync,
  lstatSync,
  openSync,
  readdirSync,
  renameSync,
  rmdirSync,
  rmSync,
  type Stats,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { posix } from 'node:path';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { readContent } from './folder-reading.ts';
import { objectId } from './objects/git-object.ts';
import type { ObjectStore } from './objects/object-store.ts';
import type { OpenFolder } from './open-folder.ts';
import { isSameRecord, LINK, type RecordedFile, recordedFile } from './recorded-files.ts';

/** How the names of files begin that are being written. */
const UNFINISHED = '.tarn-verdal-undo-';

export interface FileRestore {
  /** Its path in the folder. */
  readonly file: string;
  /** What it shall be; null when it shall be gone. */
  readonly wanted: RecordedFile | null;
  /** What a snapshot holds of it as it is now; null when nothing was there. */
  readonly kept: RecordedFile | null;
}

/**
 * False when something else is there by now, or in the way: that stays. A file to be written waits
 * to be put in its place.
 */
export function restoreFile(
  store: ObjectStore,
  root: OpenFolder,
  { file, wanted, kept }: FileRestore,
  maxBytes: number,
): boolean | WaitingFile {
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
  if (wanted) {
    const waiting = new WaitingFile(place, assertUntouched, folders.move());
    return waiting.filled(wanted, contentIn(store, wanted));
  }
  assertUntouched();
  rmSync(place);
  return true;
}

/** Written beside its place, under another name: there it appears whole or not at all. */
export class WaitingFile implements Disposable {
  readonly #place: string;
  readonly #temporary: string;
  readonly #assertUntouched: () => void;
  /** On the way to it; they stay the same ones. */
  readonly #folders: DisposableStack;
  #file: number | null = null;

  constructor(place: string, assertUntouched: () => void, folders: DisposableStack) {
    const name = `${UNFINISHED}${randomBytes(12).toString('hex')}`;
    this.#place = place;
    this.#temporary = posix.join(posix.dirname(place), name);
    this.#assertUntouched = assertUntouched;
    this.#folders = folders;
  }

  filled({ mode, permissions }: RecordedFile, data: Uint8Array): this {
    try {
      if (mode === LINK) symlinkSync(Buffer.from(data), this.#temporary);
      else {
        this.#file = openSync(this.#temporary, 'wx', 0o600);
        writeFileSync(this.#file, data);
        if (permissions !== null) fchmodSync(this.#file, permissions);
      }
      return this;
    } catch (error) {
      this[Symbol.dispose]();
      throw error;
    }
  }

  /** Waits for the disk. The first of many files takes the time of all. */
  flush(): void {
    if (this.#file !== null) fsyncSync(this.#file);
  }

  putInPlace(): void {
    this.#assertUntouched();
    renameSync(this.#temporary, this.#place);
  }

  [Symbol.dispose](): void {
    if (this.#file !== null) closeSync(this.#file);
    rmSync(this.#temporary, { force: true });
    this.#folders.dispose();
  }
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

/** What is left where the application was killed while it wrote. Only this thread writes such files. */
export function removeUnfinished(root: OpenFolder, files: readonly string[]): void {
  const folders = new Map(files.map(file => [posix.dirname(file), file]));
  for (const file of folders.values()) {
    using opened = new DisposableStack();
    const parent = parentOf(root, file, opened, false);
    if (!parent || parent === 'missing') continue;
    for (const name of readdirSync(parent.path)) {
      if (name.startsWith(UNFINISHED)) rmSync(parent.entry(name), { force: true });
    }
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
