/** Private copies of what was pasted without being a file anywhere. They outlive a restart. */
import { randomBytes } from 'node:crypto';
import { lstat, mkdir, open, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '../../../shared/unknown-values.ts';
import { PASTED_ID_BYTES } from './attachment-file-name.ts';
import { fileIdentity } from './registered-file.ts';

export interface PastedCopy {
  readonly path: string;
  readonly identity: string;
}

/** The name is safe already. Leaves nothing behind when it fails. */
export async function keepPastedCopy(
  folder: string,
  name: string,
  bytes: Uint8Array,
): Promise<PastedCopy> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, `${randomBytes(PASTED_ID_BYTES).toString('hex')}-${name}`);
  const file = await open(path, 'wx', 0o600);
  try {
    await file.writeFile(bytes);
    const identity = fileIdentity(await file.stat({ bigint: true }));
    await file.close();
    return { path, identity };
  } catch (error) {
    await file.close().catch(() => {});
    await rm(path, { force: true }).catch(() => {});
    throw error;
  }
}

/** Deletes the copies that were last changed before a time; a file that can't go keeps no other. */
export async function sweepPastedCopies(
  folder: string,
  before: number,
  log: (text: string) => void,
): Promise<void> {
  for (const name of await readdir(folder).catch(() => [])) {
    const path = join(folder, name);
    try {
      const status = await lstat(path);
      if (status.isFile() && status.mtimeMs < before) await rm(path);
    } catch (error) {
      log(`attachment cleanup of ${path}: ${messageOf(error)}`);
    }
  }
}
