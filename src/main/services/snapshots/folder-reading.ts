/** Finds out which files a folder holds, without ever following a link. */
import {
  closeSync,
  constants,
  fstatSync,
  lstatSync,
  openSync,
  readdirSync,
  readlinkSync,
  readSync,
  type Stats,
} from 'node:fs';
import { join } from 'node:path';
import { codeOf } from '../../../shared/node/file-errors.ts';
import { type IsIgnored, rulesOf } from './ignore-rules.ts';
import { OpenFolder } from './open-folder.ts';

const SKIPPED_NAMES: readonly string[] = ['node_modules', '.git'];
/** Without waiting: a named pipe would otherwise hang until somebody writes into it. */
const READ_FLAGS = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0) | (constants.O_NOFOLLOW ?? 0);
/** They say something of one file or folder; what else fails, fails for all. */
const UNREADABLE: readonly unknown[] = [
  'EACCES',
  'EBUSY',
  'EIO',
  'ELOOP',
  'ENOENT',
  'ENOTDIR',
  'ENXIO',
  'EPERM',
];

/** A file, a link or whatever else has a name; also a folder with nothing in it. */
export interface FoundFile {
  /** Its path in the folder, with "/" between the names. */
  readonly file: string;
  /** That of the folder which it lies in: it ends in "/" unless it is empty. */
  readonly parent: string;
  readonly name: string;
  /** Leads to it until the next one is asked for. */
  readonly place: string;
  /** Null for what can't be looked at, or shall not be: also for whole folders. */
  readonly stats: Stats | null;
}

export interface ReadingRules {
  /** The application's own data: nobody wants yesterday's chats back with a file of theirs. */
  readonly ownFolders: readonly string[];
  /** Passes over what the folder itself keeps from git. */
  readonly ignoring?: boolean;
  readonly isLeftOut?: (file: string) => boolean;
}

/** A folder in which the reading has come so far. */
interface Level {
  readonly open: OpenFolder;
  readonly isEmpty: boolean;
  /** Its path with a "/" behind it; empty for the folder that is read. */
  readonly path: string;
  readonly names: Iterator<string>;
  readonly isIgnored: IsIgnored;
}

/** Fails unless there is a folder at just this real path. */
export function* filesIn(
  folder: string,
  { ownFolders, ignoring = false, isLeftOut = () => false }: ReadingRules,
): Generator<FoundFile> {
  const enter = (open: OpenFolder, path: string, above: IsIgnored): Level => {
    const names = unlessUnreadable(() => readdirSync(open.path)) ?? [];
    const isIgnored = ignoring ? rulesOf(open, path, above) : above;
    return { open, path, isEmpty: names.length === 0, names: names.values(), isIgnored };
  };
  const root = OpenFolder.at(folder);
  if (!root) throw new Error('folder-missing');
  using opened = new OpenLevels(enter(root, '', () => false));
  for (let level = opened.last; level; level = opened.last) {
    const { done, value: name } = level.names.next();
    if (done) {
      opened.leave();
      continue;
    }
    const parent = level.path;
    const file = parent + name;
    if (SKIPPED_NAMES.includes(name) || isLeftOut(file)) continue;
    const place = `${level.open.path}/${name}`;
    const stats = unlessUnreadable(() => lstatSync(place));
    const isFolder = stats?.isDirectory() === true;
    if (isFolder && ownFolders.includes(join(folder, file))) continue;
    if (level.isIgnored(isFolder ? `${file}/` : file)) {
      yield { file, parent, name, place, stats: null };
    } else if (isFolder) {
      const { open, isIgnored } = level;
      const opening = unlessUnreadable(() => open.folder(name));
      const below = opening && enter(opening, `${file}/`, isIgnored);
      if (below) opened.enter(below);
      if (!below || below.isEmpty) yield { file, parent, name, place, stats: below && stats };
    } else yield { file, parent, name, place, stats };
  }
}

/** The folder that is being read, and those that it lies in. */
class OpenLevels implements Disposable {
  readonly #levels: Level[];

  constructor(root: Level) {
    this.#levels = [root];
  }

  get last(): Level | undefined {
    return this.#levels.at(-1);
  }

  enter(level: Level): void {
    this.#levels.push(level);
  }

  leave(): void {
    this.#levels.pop()?.open[Symbol.dispose]();
  }

  [Symbol.dispose](): void {
    while (this.last) this.leave();
  }
}

export interface FileContent {
  readonly data: Uint8Array;
  /** Of the file that was read, whatever stood there before. */
  readonly stats: Stats;
}

/** Null for what is neither a file nor a link, is too large, or can't be read. */
export function readContent(place: string, stats: Stats, maxBytes: number): FileContent | null {
  if (stats.isSymbolicLink()) {
    const data = unlessUnreadable(() => readlinkSync(place, 'buffer'));
    return data && { data, stats };
  }
  // Opening a device can do something.
  if (!stats.isFile() || stats.size > maxBytes) return null;
  return unlessUnreadable(() => {
    const opened = openSync(place, READ_FLAGS);
    try {
      const found = fstatSync(opened);
      const data = found.isFile() ? readWhole(opened, found.size, maxBytes) : null;
      return data && { data, stats: found };
    } finally {
      closeSync(opened);
    }
  });
}

/** Null when it has grown too large by now. */
function readWhole(opened: number, size: number, maxBytes: number): Uint8Array | null {
  let room = Buffer.allocUnsafe(Math.min(size, maxBytes) + 1);
  let filled = 0;
  for (;;) {
    const read = readSync(opened, room, filled, room.length - filled, filled);
    if (read === 0) return room.subarray(0, filled);
    filled += read;
    if (filled > maxBytes) return null;
    if (filled === room.length) room = Buffer.concat([room, Buffer.allocUnsafe(room.length)]);
  }
}

function unlessUnreadable<T>(look: () => T): T | null {
  try {
    return look();
  } catch (error) {
    if (UNREADABLE.includes(codeOf(error))) return null;
    throw error;
  }
}
