/** Copies and removes whole folders, as a move to another volume needs it. */
import type { BigIntStats } from 'node:fs';
import { chmod, cp, lstat, readdir, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { isSameFile } from './file-identity.ts';

/**
 * Links are copied as links, and everything keeps its times and permissions. Fails when the source
 * changed meanwhile: whoever then removes it would take what the copy lacks.
 */
export async function copyTree(source: string, target: string): Promise<void> {
  const before = await statusOfAll(source);
  await cp(source, target, {
    recursive: true,
    force: false,
    errorOnExist: true,
    verbatimSymlinks: true,
    preserveTimestamps: true,
  });
  for (const [path, status] of before) {
    // What was copied into a folder has changed its time.
    if (status.isDirectory()) await utimes(join(target, path), status.atime, status.mtime);
  }
  if (!isUnchanged(before, await statusOfAll(source))) {
    throw new Error('source changed while copying');
  }
}

type StatusByPath = Map<string, BigIntStats>;

/** By the path below the root, which itself has the empty one. */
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
export async function removeTree(path: string): Promise<void> {
  try {
    await rm(path, { recursive: true });
  } catch {
    await openToChanges(path);
    await rm(path, { recursive: true });
  }
}

async function openToChanges(path: string): Promise<void> {
  if (!(await lstat(path)).isDirectory()) return;
  await chmod(path, 0o700);
  for (const entry of await readdir(path, { withFileTypes: true })) {
    if (entry.isDirectory()) await openToChanges(join(path, entry.name));
  }
}
