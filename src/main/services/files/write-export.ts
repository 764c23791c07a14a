import { lstat } from 'node:fs/promises';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';

/** Writes a file where the user chose. One that it replaces hands on its permissions. */
export async function writeExport(target: string, data: string | Uint8Array): Promise<void> {
  const replaced = await lstat(target).catch(tolerateMissing);
  await writeFileAtomic(target, data, {
    mode: replaced?.isFile() ? replaced.mode & 0o777 : 0o666 & ~process.umask(),
    anonymous: true,
    syncDirectory: false,
  });
}
