/**
 * Folders that stay the same ones while a snapshot reads or writes in them, as those of
 * `files/held-folder.ts` do, but without waiting: twenty thousand files would wait too often.
 */
import { closeSync, constants, lstatSync, mkdirSync, openSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { codeOf } from '../../../shared/node/file-errors.ts';

const IS_LINUX = process.platform === 'linux';
const FOLDER_FLAGS =
  constants.O_RDONLY | (constants.O_DIRECTORY ?? 0) | (constants.O_NOFOLLOW ?? 0);
/** What the system answers for a folder that is none, is a link, or is gone. */
const NO_FOLDER: readonly unknown[] = ['ENOENT', 'ENOTDIR', 'ELOOP'];

export class OpenFolder implements Disposable {
  /** Leads to this very folder, whatever takes its place. Only Linux has such paths. */
  readonly path: string;
  readonly #descriptor: number | null;

  private constructor(path: string) {
    this.#descriptor = IS_LINUX ? openSync(path, FOLDER_FLAGS) : null;
    this.path = this.#descriptor === null ? path : `/proc/self/fd/${this.#descriptor}`;
    if (this.#descriptor === null && !lstatSync(path).isDirectory()) throw notAFolder();
  }

  /** Null unless there is a folder at just this real path. */
  static at(place: string): OpenFolder | null {
    const folder = opened(place);
    if (!folder || !IS_LINUX || readlinkSync(folder.path) === place) return folder;
    folder[Symbol.dispose]();
    return null;
  }

  /** Null for a link, and for what is no folder. */
  folder(name: string): OpenFolder | null {
    return opened(this.entry(name));
  }

  /** Does nothing when something is there. */
  makeFolder(name: string): void {
    try {
      mkdirSync(this.entry(name));
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }

  entry(name: string): string {
    return join(this.path, name);
  }

  [Symbol.dispose](): void {
    if (this.#descriptor !== null) closeSync(this.#descriptor);
  }

  static opened(path: string): OpenFolder {
    return new OpenFolder(path);
  }
}

function opened(path: string): OpenFolder | null {
  try {
    return OpenFolder.opened(path);
  } catch (error) {
    if (NO_FOLDER.includes(codeOf(error))) return null;
    throw error;
  }
}

function notAFolder(): Error {
  return Object.assign(new Error('not a folder'), { code: 'ENOTDIR' });
}
