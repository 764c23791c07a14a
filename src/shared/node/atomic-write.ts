/** Replaces a file as a whole: whoever reads it, even after a crash, finds the old or the new one. */
import { randomBytes } from 'node:crypto';
import {
  closeSync,
  fchmodSync,
  fsyncSync,
  openSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { open, readdir, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { tolerateMissing } from './file-errors.ts';

/** Begins the names of temporary files that don't tell what they are for. */
export const ANONYMOUS_WRITE = '.tarn-write';

export interface AtomicWriteOptions {
  /** Permission bits of the written file; only its owner reads it by default. */
  readonly mode?: number;
  /** Keeps the target's name out of the temporary file's. */
  readonly anonymous?: boolean;
  /** False leaves it to the system when the new name reaches the disk. */
  readonly syncDirectory?: boolean;
}

export interface CheckedWriteOptions extends AtomicWriteOptions {
  /** Runs once the data is on disk; its failure leaves the target as it is. */
  readonly beforeRename?: () => void | Promise<void>;
}

export async function writeFileAtomic(
  path: string,
  data: string | Uint8Array | AsyncIterable<Uint8Array>,
  options: CheckedWriteOptions = {},
): Promise<void> {
  const temporary = temporaryFor(path, options);
  const file = await open(temporary, 'wx', modeOf(options));
  try {
    try {
      await file.writeFile(data);
      await file.chmod(modeOf(options));
      await file.sync();
    } finally {
      await file.close();
    }
    await options.beforeRename?.();
    // Not awaited: nothing may happen between the check and what it allowed.
    renameSync(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
  if (!flushesFolder(options)) return;
  const folder = await open(dirname(path), 'r');
  try {
    await folder.sync();
  } finally {
    await folder.close();
  }
}

export function writeFileAtomicSync(
  path: string,
  data: string | Uint8Array,
  options: AtomicWriteOptions = {},
): void {
  const temporary = temporaryFor(path, options);
  const file = openSync(temporary, 'wx', modeOf(options));
  try {
    try {
      writeFileSync(file, data);
      fchmodSync(file, modeOf(options));
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, path);
  } catch (error) {
    removeQuietly(temporary);
    throw error;
  }
  if (!flushesFolder(options)) return;
  const folder = openSync(dirname(path), 'r');
  try {
    fsyncSync(folder);
  } finally {
    closeSync(folder);
  }
}

/**
 * Removes what killed writes of the file have left beside it; of a file named `ANONYMOUS_WRITE`, what
 * the anonymous ones have left in its folder. No write may be under way.
 */
export async function removeUnfinishedWrites(path: string): Promise<void> {
  const folder = dirname(path);
  const names = (await readdir(folder).catch(tolerateMissing)) ?? [];
  const isLeft = (name: string) => name.startsWith(`${basename(path)}.`) && name.endsWith('.tmp');
  for (const name of names.filter(isLeft)) await rm(join(folder, name), { force: true });
}

/** A name beside `base` that nobody else uses. */
export function atomicTemporaryOf(base: string): string {
  return `${base}.${randomBytes(12).toString('hex')}.tmp`;
}

function temporaryFor(path: string, { anonymous = false }: AtomicWriteOptions): string {
  return atomicTemporaryOf(anonymous ? join(dirname(path), ANONYMOUS_WRITE) : path);
}

function modeOf({ mode = 0o600 }: AtomicWriteOptions): number {
  return mode;
}

/** Windows offers no way to flush a folder. */
function flushesFolder({ syncDirectory = true }: AtomicWriteOptions): boolean {
  return syncDirectory && process.platform !== 'win32';
}

/** The failure that led here is the one to tell. */
function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {}
}
