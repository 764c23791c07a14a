/**
 * Copies and removes whole folders, as a move to another volume needs it. Every folder on the way is
 * held: a link that takes its place meanwhile leads neither the copy nor the removal elsewhere.
 */
import { type BigIntStats, constants } from 'node:fs';
import {
  chmod,
  lstat,
  mkdir,
  open,
  readdir,
  readlink,
  rmdir,
  symlink,
  unlink,
  utimes,
} from 'node:fs/promises';
import { join } from 'node:path';
import { isSameFile } from './file-identity.ts';
import { contentOf, READ_FLAGS } from './guarded-open.ts';
import { type HeldEntry, heldPath, holdSubfolder } from './held-folder.ts';

/**
 * Links are copied as links, and everything keeps its times and permissions. Fails when the source
 * changed meanwhile: whoever then removes it would take what the copy lacks.
 */
export async function copyTree(source: HeldEntry, target: HeldEntry): Promise<void> {
  const copied: StatusByPath = new Map();
  await copyEntry(source, target, '', copied);
  if (!isUnchanged(copied, await statusOfAll(heldPath(source)))) throw new Error(CHANGED);
}

const CHANGED = 'source changed while copying';

/** By the path below the root, which itself has the empty one. */
type StatusByPath = Map<string, BigIntStats>;

async function copyEntry(
  source: HeldEntry,
  target: HeldEntry,
  path: string,
  copied: StatusByPath,
): Promise<void> {
  const status = await lstat(heldPath(source), { bigint: true });
  copied.set(path, status);
  if (status.isSymbolicLink()) {
    await symlink(await readlink(heldPath(source)), heldPath(target));
  } else if (status.isDirectory()) {
    await using from = await holdSubfolder(source);
    await mkdir(heldPath(target), { mode: 0o700 });
    await using to = await holdSubfolder(target);
    for (const name of await readdir(from.path)) {
      await copyEntry({ folder: from, name }, { folder: to, name }, join(path, name), copied);
    }
    await chmod(to.path, permissionsOf(status));
    // Last: what was copied into a folder has changed its time.
    await utimes(to.path, status.atime, status.mtime);
  } else {
    await copyFile(source, target, status);
  }
}

async function copyFile(source: HeldEntry, target: HeldEntry, status: BigIntStats): Promise<void> {
  await using from = await open(heldPath(source), READ_FLAGS | (constants.O_NOFOLLOW ?? 0));
  const opened = await from.stat({ bigint: true });
  if (!opened.isFile() || !isSameFile(opened, status)) throw new Error(CHANGED);
  await using to = await open(heldPath(target), 'wx', 0o600);
  await to.writeFile(contentOf(from, Number(opened.size)));
  await to.chmod(permissionsOf(status));
  await to.utimes(status.atime, status.mtime);
}

function permissionsOf({ mode }: BigIntStats): number {
  return Number(mode) & 0o7777;
}

async function statusOfAll(
  root: string,
  path = '',
  found: StatusByPath = new Map(),
): Promise<StatusByPath> {
  const place = join(root, path);
  const status = await lstat(place, { bigint: true });
  found.set(path, status);
  if (status.isDirectory()) {
    for (const name of await readdir(place)) await statusOfAll(root, join(path, name), found);
  }
  return found;
}

function isUnchanged(before: StatusByPath, after: StatusByPath): boolean {
  return (
    before.size === after.size &&
    before.entries().every(([path, old]) => {
      const now = after.get(path);
      return now && isSameFile(now, old) && now.size === old.size && now.mtimeNs === old.mtimeNs;
    })
  );
}

/** Also what lies in folders that are closed to changes. */
export async function removeTree(entry: HeldEntry): Promise<void> {
  const path = heldPath(entry);
  const status = await lstat(path);
  if (!status.isDirectory()) return unlink(path);
  {
    await using folder = await holdSubfolder(entry);
    if ((status.mode & 0o300) !== 0o300) await chmod(folder.path, 0o700);
    for (const name of await readdir(folder.path)) await removeTree({ folder, name });
  }
  await rmdir(path);
}
