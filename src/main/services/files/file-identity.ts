/** Whether what stands at a path is still what was found there, told by its numbers on the disk. */
import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';

/** Whole numbers are compared: as floating-point ones, two files of a large disk can look alike. */
export function isSameFile(one: BigIntStats, other: BigIntStats): boolean {
  return one.dev === other.dev && one.ino === other.ino;
}

/** Whether a path names the very file of a status. A link never does. */
export async function standsAt(path: string, file: BigIntStats): Promise<boolean> {
  const found = await lstat(path, { bigint: true }).catch(() => null);
  return found !== null && isSameFile(found, file);
}
