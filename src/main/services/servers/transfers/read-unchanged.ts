import type { BigIntStats } from 'node:fs';
import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { isSameFile } from '../../files/file-identity.ts';
import { READ_FLAGS, readSizedFile } from '../../files/guarded-open.ts';
import { type HeldEntry, heldPath } from '../../files/held-folder.ts';

/** Null when the file is another one by now, or changes while it is read. */
export async function readUnchanged(
  entry: HeldEntry,
  found: BigIntStats,
): Promise<Uint8Array | null> {
  await using file = await open(heldPath(entry), READ_FLAGS | (constants.O_NOFOLLOW ?? 0));
  // Nothing else is read, be it a pipe that would never end.
  if (!isUnchanged(found, await file.stat({ bigint: true }))) return null;
  const bytes = await readSizedFile(file, found.size);
  return bytes && isUnchanged(found, await file.stat({ bigint: true })) ? bytes : null;
}

/** Windows keeps no such permission. */
export function isExecutable({ mode }: BigIntStats): boolean {
  return process.platform !== 'win32' && (mode & 0o111n) !== 0n;
}

function isUnchanged(before: BigIntStats, now: BigIntStats): boolean {
  return (
    isSameFile(before, now) &&
    before.mode === now.mode &&
    before.size === now.size &&
    before.mtimeNs === now.mtimeNs &&
    before.ctimeNs === now.ctimeNs
  );
}
