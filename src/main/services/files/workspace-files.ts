/** What the file view does with folders and text files. Whoever calls has the target resolved first. */
import { constants, type Dirent } from 'node:fs';
import { type FileHandle, lstat, readdir } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import type { FoundFile, ListingEntry, TextRead } from '../../../domain/files/file-listings.ts';
import { MAX_EDIT_BYTES } from '../../../domain/files/preview-kind.ts';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { standsAt } from './file-identity.ts';
import { type OpenedFile, openInside, READ_FLAGS, readStart } from './guarded-open.ts';
import { holdFolder } from './held-folder.ts';
import { WORKSPACE_CACHE_NAMES } from './work-folders.ts';

export const MAX_ENTRIES = 3000;
const LIST_STAT_CONCURRENCY = 32;
export const MAX_TEXT_BYTES = MAX_EDIT_BYTES;
/** A file with a NUL byte among so many first ones is no text. */
const SNIFF_BYTES = 8000;
const SEARCH_ENTRIES_MAX = 20_000;
/** Folders that are read at once. */
const SEARCH_CONCURRENCY = 16;
const SEARCH_SKIPPED = new Set([
  ...WORKSPACE_CACHE_NAMES,
  ...['.git', 'dist', 'build', 'release', '.next', 'target'],
]);

/** Folders first, then by name as the language sorts. A link counts as a file, whatever it leads to. */
export async function listDir(folder: string, language = 'ru'): Promise<ListingEntry[]> {
  await using held = await holdFolder(folder);
  const found = await readdir(held.path, { withFileTypes: true });
  const entries = found.slice(0, MAX_ENTRIES).map(entry => ({
    name: entry.name,
    path: join(folder, entry.name),
    kind: entry.isDirectory() ? ('dir' as const) : ('file' as const),
    size: 0,
  }));
  const unmeasured = entries.values().filter(entry => entry.kind === 'file');
  const measure = async () => {
    for (const file of unmeasured) file.size = await ownSize(join(held.path, file.name));
  };
  await Promise.all(Array.from({ length: LIST_STAT_CONCURRENCY }, measure));

  const { compare } = collatorOf(language);
  const listing: ListingEntry[] = entries.sort((one, other) =>
    one.kind === other.kind ? compare(one.name, other.name) : one.kind === 'dir' ? -1 : 1,
  );
  const left = found.length - entries.length;
  if (left > 0) {
    listing.push({ name: `… +${left}`, path: folder, kind: 'dir', size: 0, truncated: true });
  }
  return listing;
}

/** A file that has gone since the folder was read measures nothing. */
async function ownSize(path: string): Promise<number> {
  return lstat(path).then(
    ({ size }) => size,
    () => 0,
  );
}

const collators = new Map<string, Intl.Collator>();

function collatorOf(language: string): Intl.Collator {
  const collator =
    collators.get(language) ?? new Intl.Collator(language, { numeric: true, sensitivity: 'base' });
  collators.set(language, collator);
  return collator;
}

/** Files whose names contain the query, the nearest folders first. */
export async function findFiles(root: string, query: string, limit = 200): Promise<FoundFile[]> {
  const needle = query.trim().toLowerCase();
  const found: FoundFile[] = [];
  if (needle === '') return found;
  const unread = [root];
  let seen = 0;
  while (unread.length > 0) {
    const folders = unread.splice(0, SEARCH_CONCURRENCY);
    const listings = await Promise.all(folders.map(entriesOf));
    for (const [index, folder] of folders.entries()) {
      for (const entry of listings[index] ?? []) {
        if (found.length >= limit || seen >= SEARCH_ENTRIES_MAX) return found;
        seen += 1;
        if (entry.isDirectory()) {
          if (!SEARCH_SKIPPED.has(entry.name)) unread.push(join(folder, entry.name));
        } else if (!entry.isSymbolicLink() && entry.name.toLowerCase().includes(needle)) {
          const path = join(folder, entry.name);
          found.push({ path, rel: relative(root, path).split(sep).join('/') });
        }
      }
    }
  }
  return found;
}

/** Empty for a folder that is closed to us, or gone since it was listed: the others still count. */
async function entriesOf(folder: string): Promise<readonly Dirent[]> {
  try {
    await using held = await holdFolder(folder);
    return await readdir(held.path, { withFileTypes: true });
  } catch {
    return [];
  }
}

/** Null when the guard refuses the file. */
export async function readTextInside(
  file: string,
  roots: readonly string[],
  maxBytes = MAX_TEXT_BYTES,
): Promise<TextRead | null> {
  const { opened } = await openInside(file, roots);
  if (!opened) return null;
  await using handle = opened.handle;
  return await textOf(handle, Number(opened.stat.size), maxBytes);
}

/** The size is the one that the file's status gave. */
export async function textOf(
  file: FileHandle,
  size: number,
  maxBytes = MAX_TEXT_BYTES,
): Promise<TextRead> {
  const wanted = Math.min(size, maxBytes);
  const bytes = await readStart(file, wanted);
  if (isBinary(bytes)) return { kind: 'binary', size };
  const truncated = size > maxBytes || bytes.length < wanted || (await file.stat()).size !== size;
  // A byte order mark belongs to the text: it has to come back when the text is saved.
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
  // As part of a stream, a letter that was cut in two is held back.
  return { kind: 'text', text: decoder.decode(bytes, { stream: truncated }), size, truncated };
}

function isBinary(bytes: Uint8Array): boolean {
  return bytes.subarray(0, SNIFF_BYTES).includes(0);
}

/** Not through a link, which could lead anywhere; Windows has no such flag. */
const EDIT_FLAGS = READ_FLAGS | constants.O_RDWR | (constants.O_NOFOLLOW ?? 0);

/** Replaces the text of an existing file, all or nothing; never creates one. */
export async function writeText(
  file: string,
  text: string,
  roots: readonly string[],
): Promise<void> {
  if (insideGitDir(file)) throw new Error('files inside .git are not edited');
  const bytes = Buffer.from(text);
  if (bytes.length > MAX_TEXT_BYTES) throw new Error(TOO_LARGE);
  // Only the beginning of a larger file was shown: the rest would be lost.
  const { opened, refused } = await openInside(file, roots, MAX_TEXT_BYTES, EDIT_FLAGS);
  if (refused === 'too-large') throw new Error(TOO_LARGE);
  if (refused === 'outside') throw new Error(OUTSIDE);
  if (!opened) throw new Error(NO_FILE);
  await using handle = opened.handle;
  if (insideGitDir(opened.real)) throw new Error(OUTSIDE);
  await refuseUnreadable(handle, text);
  await replaceOpened(opened, bytes);
}

/** Writes only where the opened file itself stands, before the write and after it. */
async function replaceOpened({ handle, stat, real }: OpenedFile, bytes: Buffer): Promise<void> {
  await using folder = await holdFolder(dirname(real)).catch(() => {
    throw new Error(NO_FILE);
  });
  const place = join(folder.path, basename(real));
  const expectOpened = async () => {
    if (!(await standsAt(place, stat))) throw new Error(NO_FILE);
  };
  await expectOpened();
  await writeFileAtomic(place, bytes, {
    anonymous: true,
    syncDirectory: false,
    mode: Number(stat.mode) & 0o777,
    async beforeRename() {
      await expectOpened();
      // Windows replaces no file that is open.
      await handle.close();
    },
  });
}

const OUTSIDE = 'file is outside the granted folders';
const NO_FILE = 'not a file';
const TOO_LARGE = 'file too large to save';

/**
 * A text in another encoding than UTF-8 was shown with replacement characters: saving them would
 * destroy every letter that they stand for.
 */
async function refuseUnreadable(file: FileHandle, newText: string): Promise<void> {
  const garbled = newText.includes('\uFFFD');
  const bytes = await readStart(file, garbled ? MAX_TEXT_BYTES : SNIFF_BYTES);
  if (isBinary(bytes) || (garbled && !isUtf8(bytes))) {
    throw new Error('binary files are not edited');
  }
}

function isUtf8(bytes: Uint8Array): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    return true;
  } catch {
    return false;
  }
}

export function insideGitDir(path: string): boolean {
  return path.split(/[\\/]/).some(name => name.toLowerCase() === '.git');
}
