import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';

/** Something on the way is a link or no folder: what lies behind it may be anybody's. */
export class UnsafeDirectoryError extends Error {
  override readonly name = 'UnsafeDirectoryError';
  readonly path: string;

  constructor(path: string) {
    super(`not a plain directory: ${path}`);
    this.path = path;
  }
}

/** The folder that the parts name below the root, reached without any link; null when missing. */
export async function plainDirectory(
  root: string,
  parts: readonly string[] = [],
): Promise<string | null> {
  if (parts.some(part => part === '' || part === '.' || part === '..' || /[\\/]/.test(part))) {
    throw new UnsafeDirectoryError(root);
  }
  let path = root;
  for (const part of ['', ...parts]) {
    path = join(path, part);
    const entry = await lstat(path).catch(tolerateMissing);
    if (!entry) return null;
    if (!entry.isDirectory()) throw new UnsafeDirectoryError(path);
  }
  return path;
}
