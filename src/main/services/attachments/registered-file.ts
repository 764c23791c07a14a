import type { BigIntStats } from 'node:fs';
import { open } from 'node:fs/promises';
import { ATTACH_REGISTERED_BYTES_MAX } from '../../../shared/attachments.ts';
import { READ_FLAGS, readSizedFile } from '../files/guarded-open.ts';
import { openedPlace } from '../files/held-folder.ts';

export interface RegisteredFile {
  readonly path: string;
  readonly identity?: string;
  /** Where the file really was, if that is known. */
  readonly place?: string;
}

/** The same text means the same file, whatever its name and content became. */
export function fileIdentity({ dev, ino }: BigIntStats): string {
  return `${dev}:${ino}`;
}

/**
 * Null when the file is gone, too large or changing, or when another one took its place since the
 * user chose it: all is tested on the open file.
 */
export async function readRegistered(
  { path, identity, place }: RegisteredFile,
  maxBytes = ATTACH_REGISTERED_BYTES_MAX,
): Promise<Buffer | null> {
  const file = await open(path, READ_FLAGS).catch(() => null);
  if (!file) return null;
  try {
    const status = await file.stat({ bigint: true });
    if (!status.isFile() || status.size > maxBytes) return null;
    if (identity !== undefined && fileIdentity(status) !== identity) return null;
    // Another file can get the numbers of one that is gone, but not its place as well.
    if (place !== undefined && (await openedPlace(file, place)) !== place) return null;
    return await readSizedFile(file, status.size);
  } finally {
    await file.close();
  }
}
