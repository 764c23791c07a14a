/**
 * Measures and removes what engines have downloaded. Agents can write to some of these folders, so
 * each is held while it is worked in: a link in its place never leads to files of the user.
 */
import { lstat, readdir, realpath } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { KNOWN_LANGUAGE_SERVERS } from '../../../../domain/language-tools/known-language-servers.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { removeTree } from '../../files/copy-tree.ts';
import { FileAccessError } from '../../files/file-access.ts';
import { type HeldEntry, type HeldFolder, heldPath, holdFolder } from '../../files/held-folder.ts';
import { plainDirectory, UnsafeDirectoryError } from '../../files/plain-directory.ts';
import type { LanguageServerRoot } from './language-server-roots.ts';

const PACKAGES = KNOWN_LANGUAGE_SERVERS.flatMap(({ npm }) => npm ?? []);
const PROGRAMS = KNOWN_LANGUAGE_SERVERS.flatMap(({ bin }) => bin ?? []);

export interface Clearing {
  /** Asked before each removal: a task may start meanwhile and need what is left. */
  readonly isBusy: () => boolean;
  /** Leaves what was used since. */
  readonly unusedForMs?: number;
  readonly now?: number;
}

/** In bytes. */
export async function languageServerCacheSize(
  roots: readonly LanguageServerRoot[],
): Promise<number> {
  let size = 0;
  for (const root of roots) {
    for await (const entry of serverEntries(root)) {
      size += (await contentOf(heldPath(entry)).catch(() => null))?.size ?? 0;
    }
  }
  return size;
}

/** Tells how many servers it has removed. */
export async function clearLanguageServerCache(
  roots: readonly LanguageServerRoot[],
  { isBusy, unusedForMs = 0, now = Date.now() }: Clearing,
): Promise<number> {
  let removed = 0;
  for (const root of roots) {
    for await (const entry of serverEntries(root)) {
      const content = await contentOf(heldPath(entry)).catch(tolerateMissing);
      if (!content || (unusedForMs > 0 && now - content.usedAt < unusedForMs)) continue;
      if (isBusy()) throw new VerdalError('language-servers-busy');
      await removeTree(entry);
      removed += 1;
    }
  }
  return removed;
}

/** The downloaded servers; a package may be missing. Each entry holds until the next one is asked for. */
async function* serverEntries(root: LanguageServerRoot): AsyncGenerator<HeldEntry> {
  for (const name of PACKAGES) {
    const parts = name.split('/');
    await using folder = await holdCache(root, ['packages', ...parts.slice(0, -1)]);
    if (folder) yield { folder, name: parts.at(-1) ?? name };
  }
  await using programs = await holdCache(root, ['bin']);
  if (!programs) return;
  for (const name of await readdir(programs.path)) {
    if (isServerProgram(name)) yield { folder: programs, name };
  }
}

/** The engine appends a version to some names. */
function isServerProgram(name: string): boolean {
  return PROGRAMS.some(
    program =>
      name === program || (name.startsWith(program) && /^[-_.]/.test(name.slice(program.length))),
  );
}

async function holdCache(
  { profile, cache }: LanguageServerRoot,
  parts: readonly string[],
): Promise<HeldFolder | null> {
  try {
    const root = await realpath(profile);
    const path = await plainDirectory(root, [...relative(profile, cache).split(sep), ...parts]);
    return path === null ? null : await holdFolder(path);
  } catch (error) {
    if (error instanceof UnsafeDirectoryError || error instanceof FileAccessError) {
      throw new VerdalError('language-server-cache-unsafe', undefined, { cause: error });
    }
    return tolerateMissing(error);
  }
}

interface Content {
  /** In bytes. */
  readonly size: number;
  /** When a file in it was last read or changed. */
  readonly usedAt: number;
}

/** Reading a folder's names is no use of it: that happens here. */
async function contentOf(path: string): Promise<Content> {
  const status = await lstat(path);
  const { size, atimeMs, mtimeMs } = status;
  if (!status.isDirectory()) return { size, usedAt: Math.max(atimeMs, mtimeMs) };
  const names = await readdir(path).catch(() => []);
  const found = await Promise.all(names.map(name => contentOf(join(path, name)).catch(() => null)));
  const contents = found.filter(content => content !== null);
  return {
    size: contents.reduce((total, content) => total + content.size, 0),
    usedAt: contents.reduce((latest, { usedAt }) => Math.max(latest, usedAt), mtimeMs),
  };
}
