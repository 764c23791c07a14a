/** Reads files of a folder whose paths somebody else has named: no link leads out of it. */
import { lstat, readdir, stat } from 'node:fs/promises';
import { VerdalError } from '../../../../../domain/ports/port-errors.ts';
import { TRANSFER_BLOCK_BYTES_MAX } from '../../../../../domain/servers/transfer-manifest.ts';
import { tolerateMissing } from '../../../../../shared/node/file-errors.ts';
import { type HeldFolder, heldPath, holdSubfolder } from '../../../files/held-folder.ts';
import { isExecutable, readUnchanged } from '../read-unchanged.ts';

export interface FileContent {
  readonly bytes: Uint8Array;
  readonly executable: boolean;
}

export class LocalFiles {
  readonly #root: HeldFolder;
  /** By the path of a folder: names in it that systems take for one another which ignore case. */
  readonly #colliding = new Map<string, Promise<ReadonlySet<string>>>();

  constructor(root: HeldFolder) {
    this.#root = root;
  }

  /** Null when there is none. */
  async read(path: string): Promise<FileContent | 'folder' | null> {
    const parts = path.split('/');
    const name = parts.pop() ?? '';
    await using folders = new AsyncDisposableStack();
    let folder = this.#root;
    for (const part of parts) {
      const entry = { folder, name: part };
      // A server may have made a folder of what is a file here.
      const found = await lstat(heldPath(entry)).catch(tolerateMissing);
      if (!found || found.isFile()) return null;
      folder = folders.use(await holdSubfolder(entry).catch(refuseParent));
    }
    const entry = { folder, name };
    const found = await lstat(heldPath(entry), { bigint: true }).catch(tolerateMissing);
    if (!found) return null;
    if (found.isDirectory()) return 'folder';
    const { dev } = await stat(this.#root.path, { bigint: true });
    if (!found.isFile() || found.nlink > 1n || found.dev !== dev) {
      throw new VerdalError('transfer-unsafe-file', `transfer-unsafe-file: ${path}`);
    }
    if (found.size > TRANSFER_BLOCK_BYTES_MAX) throw new VerdalError('transfer-file-unreadable');
    if ((await this.#collidingIn(folder, parts.join('/'))).has(folded(name))) {
      throw new VerdalError('transfer-local-case-collision');
    }
    const bytes = await readUnchanged(entry, found).catch((cause: unknown) => {
      throw new VerdalError('transfer-file-unreadable', undefined, { cause });
    });
    if (!bytes) throw new VerdalError('transfer-file-changed');
    return { bytes, executable: isExecutable(found) };
  }

  #collidingIn(folder: HeldFolder, path: string): Promise<ReadonlySet<string>> {
    const known = this.#colliding.get(path);
    if (known) return known;
    const colliding = readdir(folder.path).then(names => repeated(names.map(folded)));
    this.#colliding.set(path, colliding);
    return colliding;
  }
}

/** As a system reads it that ignores case and the form of accents. */
export function folded(name: string): string {
  return name.normalize('NFC').toLowerCase();
}

export function repeated(texts: readonly string[]): ReadonlySet<string> {
  const seen = new Set<string>();
  return new Set(texts.filter(text => seen.size === seen.add(text).size));
}

function refuseParent(cause: unknown): never {
  throw new VerdalError('transfer-parent-link-or-change', undefined, { cause });
}
