/**
 * Gives a fork what the agent of its source chat has made. That agent may be at work meanwhile: what
 * vanishes is left out, and no link it puts anywhere leads the copy elsewhere.
 */
import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, tolerateMissing } from '../../../shared/node/file-errors.ts';
import { READ_FLAGS } from './guarded-open.ts';
import {
  type HeldEntry,
  type HeldFolder,
  heldPath,
  holdFolder,
  holdSubfolder,
  pathOfOpened,
} from './held-folder.ts';
import { TOOL_CACHES } from './work-folders.ts';

/** Above this size whatever can be built again stays behind. */
const FORK_COPY_LIMIT = 2 ** 30;
const REBUILDABLE = new Set([...TOOL_CACHES, '.next', '.nuxt', 'target']);
/** Every chat gets its skills anew. */
const OWN_SKILLS = '.agents';
/** Something else stands there by now, or nothing: also a link, which is never followed. */
const REPLACED: readonly unknown[] = ['ENOENT', 'ENOTDIR', 'ELOOP', 'ENXIO'];

/** Replaces nothing. Gives the names of the folders that it left out. */
export async function copyWorkFolder(
  from: string,
  to: string,
  limit = FORK_COPY_LIMIT,
): Promise<readonly string[]> {
  const found = await lstat(from).catch(tolerateMissing);
  if (!found?.isDirectory()) return [];
  const isBig = (await folderSize(from, limit)) > limit;
  const leftOut = new Set<string>();
  await using source = await holdFolder(from);
  await mkdir(to, { recursive: true });
  await using target = await holdFolder(to);
  await copyEntries(source, target, name => name === OWN_SKILLS);
  return [...leftOut].toSorted();

  async function copyEntries(
    source: HeldFolder,
    target: HeldFolder,
    skips: (name: string) => boolean = () => false,
  ): Promise<void> {
    for (const entry of await readdir(source.path, { withFileTypes: true })) {
      const { name } = entry;
      if (skips(name)) continue;
      const [inner, copy] = [
        { folder: source, name },
        { folder: target, name },
      ];
      if (entry.isFile()) await copyContent(inner, copy);
      if (!entry.isDirectory()) continue;
      if (isBig && REBUILDABLE.has(name)) {
        leftOut.add(name);
        continue;
      }
      await using subfolder = await holdSubfolder(inner).catch(unlessReplaced);
      if (!subfolder) continue;
      await mkdir(heldPath(copy)).catch(unlessPresent);
      await using place = await holdSubfolder(copy).catch(unlessReplaced);
      if (place) await copyEntries(subfolder, place);
    }
  }
}

async function copyContent(source: HeldEntry, target: HeldEntry): Promise<void> {
  const path = heldPath(source);
  const flags = READ_FLAGS | (constants.O_NOFOLLOW ?? 0);
  await using file = await open(path, flags).catch(unlessReplaced);
  if (!file || !(await file.stat()).isFile()) return;
  const mode = constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE;
  await copyFile(pathOfOpened(file, path), heldPath(target), mode).catch(unlessPresent);
}

/** The bytes of all files, or some number above the limit as soon as that is passed. */
async function folderSize(folder: string, limit: number): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(tolerateMissing);
  let size = 0;
  for (const entry of entries ?? []) {
    if (size > limit) break;
    const path = join(folder, entry.name);
    if (entry.isDirectory()) size += await folderSize(path, limit - size);
    else if (entry.isFile()) size += (await lstat(path).catch(tolerateMissing))?.size ?? 0;
  }
  return size;
}

function unlessReplaced(error: unknown): null {
  if (REPLACED.includes(codeOf(error))) return null;
  throw error;
}

function unlessPresent(error: unknown): void {
  if (codeOf(error) !== 'EEXIST') throw error;
}
