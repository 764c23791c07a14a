import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../shared/unknown-values.ts';
import { realPlace } from '../files/paths.ts';
import { removeEmptied, removeUnfinished, restoreFile, WaitingFile } from './file-restoring.ts';
import { ObjectStore } from './objects/object-store.ts';
import { OpenFolder } from './open-folder.ts';
import { type Committed, committed } from './recorded-files.ts';
import type { SnapshotReply } from './snapshot-reply.ts';

/** They are on the disk together, which takes hardly longer than one. */
const WRITTEN_AT_ONCE = 64;

export interface FolderRestore {
  readonly gitdir: string;
  readonly folder: string;
  /** Paths in the folder. */
  readonly files: readonly string[];
  /** The commit that has them as they shall be. */
  readonly wanted: string;
  /** The commit that has them as they are now: what it doesn't hold is left alone. */
  readonly kept: string;
}

/** Puts files of one folder back. One that fails never stops the others. */
export class FolderRestoring {
  readonly #folder: string;
  readonly #files: readonly string[];
  readonly #store: ObjectStore;
  readonly #wanted: Committed;
  readonly #kept: Committed;
  readonly #waiting = new Map<string, WaitingFile>();
  readonly #left: string[] = [];
  readonly #notes: string[] = [];

  constructor({ gitdir, folder, files, wanted, kept }: FolderRestore) {
    this.#folder = folder;
    this.#files = files;
    this.#store = new ObjectStore(gitdir);
    this.#wanted = committed(this.#store, wanted);
    this.#kept = committed(this.#store, kept);
  }

  /** Gives the whole paths of the files that stay as they are. */
  run(maxBytes: number): SnapshotReply<readonly string[]> {
    // The agent may have removed the folder itself.
    if (realPlace(this.#folder) === this.#folder) mkdirSync(this.#folder, { recursive: true });
    using root = OpenFolder.at(this.#folder);
    if (!root) throw new Error('folder-missing');
    removeUnfinished(root, this.#files);
    // First what goes: it may stand where a folder was, or in a folder where a file was.
    const goes = (file: string) => !this.#wanted.files.has(file);
    for (const file of this.#files.filter(goes)) {
      if (!this.#kept.files.has(file)) {
        // Too large for any record: it is gone, or stays.
        this.#left.push(join(this.#folder, file));
        continue;
      }
      this.#attempt(file, () => {
        this.#restore(root, file, maxBytes);
        removeEmptied(root, file, this.#wanted.folders);
      });
    }
    for (const file of this.#files.filter(file => !goes(file))) {
      this.#attempt(file, () => this.#restore(root, file, maxBytes));
      if (this.#waiting.size >= WRITTEN_AT_ONCE) this.#finishWaiting();
    }
    this.#finishWaiting();
    return { value: this.#left, notes: this.#notes };
  }

  #restore(root: OpenFolder, file: string, maxBytes: number): void {
    const wanted = this.#wanted.files.get(file) ?? null;
    const kept = this.#kept.files.get(file) ?? null;
    const result = restoreFile(this.#store, root, { file, wanted, kept }, maxBytes);
    if (result instanceof WaitingFile) this.#waiting.set(file, result);
    else if (!result) this.#left.push(join(this.#folder, file));
  }

  #finishWaiting(): void {
    // Each waits for the disk only when all have been given to it.
    for (const [file, waiting] of this.#waiting) {
      if (this.#attempt(file, () => waiting.flush())) continue;
      waiting[Symbol.dispose]();
      this.#waiting.delete(file);
    }
    for (const [file, waiting] of this.#waiting) {
      this.#attempt(file, () => waiting.putInPlace());
      waiting[Symbol.dispose]();
    }
    this.#waiting.clear();
  }

  #attempt(file: string, work: () => void): boolean {
    try {
      work();
      return true;
    } catch (error) {
      const path = join(this.#folder, file);
      this.#left.push(path);
      this.#notes.push(`snapshot restore of ${path}: ${messageOf(error)}`);
      return false;
    }
  }
}
