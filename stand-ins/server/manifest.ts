/**
 * Lists of files with their digests, as servers make them. The application has code for the same:
 * this is written apart from it, so that a fault of either shows.
 */
import { hash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';

export interface ManifestFile {
  readonly path: string;
  readonly digest: string;
  readonly bytes: number;
  readonly executable: boolean;
}

export interface Manifest {
  readonly version: 1;
  readonly files: readonly ManifestFile[];
}

export function sha256(content: Uint8Array | string): string {
  return hash('sha256', content);
}

/** Names the content of a folder, whatever the order of its files. */
export function manifestDigest({ files }: Manifest): string {
  const order = new Intl.Collator('en');
  const lines = [...files]
    .sort((one, other) => order.compare(one.path, other.path))
    .map(({ path, digest, bytes, executable }) =>
      JSON.stringify({ path, digest, bytes, executable }),
    );
  return sha256(`{"version":1,"files":[${lines.join(',')}]}`);
}

/** Of a folder as it is now. What git and the engine keep for themselves doesn't count. */
export async function manifestOf(folder: string): Promise<Manifest> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files: ManifestFile[] = [];
  for (const entry of entries) {
    if (!entry.isFile()) continue;
    const file = join(entry.parentPath, entry.name);
    const path = file.slice(folder.length + 1);
    if (path.split('/').includes('.git')) continue;
    const [content, { mode }] = await Promise.all([readFile(file), stat(file)]);
    const executable = (mode & 0o100) !== 0;
    files.push({ path, digest: sha256(content), bytes: content.length, executable });
  }
  return { version: 1, files };
}
