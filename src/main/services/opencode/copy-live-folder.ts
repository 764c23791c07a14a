/** Copies a folder that somebody else may be working in. */
import { copyFile, mkdir, readdir, readlink, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';

/**
 * What vanishes meanwhile is left out, and so are sockets and pipes: they belong to a running
 * program. Links stay links to the same place. `skips` is asked about the folder's own entries only.
 */
export async function copyLiveFolder(
  source: string,
  target: string,
  skips: (name: string) => boolean = () => false,
): Promise<void> {
  const entries = (await readdir(source, { withFileTypes: true }).catch(tolerateMissing)) ?? [];
  await mkdir(target, { recursive: true });
  for (const entry of entries) {
    if (skips(entry.name)) continue;
    const from = join(source, entry.name);
    const to = join(target, entry.name);
    if (entry.isDirectory()) await copyLiveFolder(from, to);
    else if (entry.isFile()) await copyFile(from, to).catch(tolerateMissing);
    else if (entry.isSymbolicLink()) await copyLink(from, to);
  }
}

async function copyLink(from: string, to: string): Promise<void> {
  const place = await readlink(from).catch(tolerateMissing);
  if (place !== null) await symlink(place, to);
}
