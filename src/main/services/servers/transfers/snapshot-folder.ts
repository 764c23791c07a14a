/**
 * Takes a folder of the user as it is at one moment. Somebody may be at work in it: whatever changes
 * while it is read fails the whole, and no link leads the copy out of the folder.
 */
import { hash } from 'node:crypto';
import type { BigIntStats } from 'node:fs';
import { lstat, readdir, stat } from 'node:fs/promises';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { excludedName } from '../../../../domain/servers/transfer-grants.ts';
import {
  TRANSFER_BLOCK_BYTES_MAX,
  TRANSFER_FILES_MAX,
  TRANSFER_SNAPSHOT_BYTES_MAX,
  type TransferFile,
  type TransferManifest,
  transferManifestSchema,
  transferPathSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { codeOf } from '../../../../shared/node/file-errors.ts';
import { isSameFile } from '../../files/file-identity.ts';
import {
  type HeldEntry,
  type HeldFolder,
  heldPath,
  holdSubfolder,
} from '../../files/held-folder.ts';
import { eachContent } from './content-lanes.ts';
import { isExecutable, readUnchanged } from './read-unchanged.ts';

const MAX_SNAPSHOT_ENTRIES = 200_000;
const EXCLUDED_SHOWN = 1000;
const LFS_POINTER_BYTES_MAX = 1024;
const LFS_POINTER = 'version https://git-lfs.github.com/spec/v1';
const LFS_FILTER = /filter\s*=\s*lfs/;

export interface FolderSnapshot {
  readonly manifest: TransferManifest;
  readonly bytes: number;
  /** The first paths that were left out. */
  readonly excluded: readonly string[];
}

export interface SnapshotOptions {
  /** Fails when the copy is no longer allowed. */
  readonly assertAllowed: () => void;
  readonly keep: (digest: string, bytes: Uint8Array) => Promise<void>;
}

interface FoundEntry extends HeldEntry {
  readonly path: string;
  readonly found: BigIntStats;
}

/** What is copied; of what is left out, only the path. */
type Copied = TransferFile | string;

export async function snapshotFolder(
  root: HeldFolder,
  { assertAllowed, keep }: SnapshotOptions,
): Promise<FolderSnapshot> {
  const { dev: device } = await stat(root.path, { bigint: true });
  const order = new Intl.Collator('en');
  const seen = new Set<string>();
  let [entries, files, bytes] = [0, 0, 0];
  const all = await copiesOf(root, '');
  const manifest = transferManifestSchema.parse({
    version: 1,
    files: all.filter(copied => typeof copied !== 'string'),
  });
  const excluded = all.filter(copied => typeof copied === 'string').slice(0, EXCLUDED_SHOWN);
  return { manifest, bytes, excluded };

  async function copiesOf(folder: HeldFolder, prefix: string): Promise<readonly Copied[]> {
    assertAllowed();
    const names = await readdir(folder.path);
    entries += names.length;
    if (entries > MAX_SNAPSHOT_ENTRIES) throw new VerdalError('transfer-file-limit');
    const found: (FoundEntry | string)[] = [];
    for (const name of names.sort(order.compare)) {
      const path = prefix + name;
      found.push((await lookAt({ folder, name }, path)) ?? path);
    }
    const copied = await eachContent(
      found,
      entry => (typeof entry === 'string' ? 0 : Number(entry.found.size)),
      async entry => (typeof entry === 'string' || entry.found.isDirectory() ? entry : copy(entry)),
    );
    const result: Copied[] = [];
    for (const entry of copied) {
      if (typeof entry === 'string' || 'digest' in entry) result.push(entry);
      // One by one: a long list can't be handed over as arguments.
      else for (const inner of await copiesInside(entry)) result.push(inner);
    }
    return result;
  }

  /** Null for what is left out. */
  async function lookAt(entry: HeldEntry, path: string): Promise<FoundEntry | null> {
    if (!transferPathSchema.safeParse(path).success) {
      throw new VerdalError('transfer-path-unsupported', `transfer-path-unsupported: ${path}`);
    }
    if (path === '.gitmodules') throw new VerdalError('remote-git-submodules-unsupported');
    if (excludedName(entry.name)) return null;
    const key = path.normalize('NFC').toLowerCase();
    if (seen.has(key)) throw new VerdalError('transfer-path-case-collision');
    seen.add(key);
    const found = await lstat(heldPath(entry), { bigint: true }).catch(whenGone);
    if (found.dev !== device) return null;
    if (found.isDirectory()) return { ...entry, path, found };
    // Of several names of one file, others may lie outside.
    if (!found.isFile() || found.nlink > 1n) return null;
    files += 1;
    bytes += Number(found.size);
    if (files > TRANSFER_FILES_MAX || found.size > TRANSFER_BLOCK_BYTES_MAX) {
      throw new VerdalError('transfer-file-limit');
    }
    if (bytes > TRANSFER_SNAPSHOT_BYTES_MAX) throw new VerdalError('transfer-byte-limit');
    return { ...entry, path, found };
  }

  async function copiesInside(entry: FoundEntry): Promise<readonly Copied[]> {
    await using folder = await holdSubfolder(entry).catch(whenGone);
    const held = await stat(folder.path, { bigint: true });
    if (!isSameFile(held, entry.found)) throw new VerdalError('transfer-parent-link-or-change');
    return await copiesOf(folder, `${entry.path}/`);
  }

  async function copy(file: FoundEntry): Promise<TransferFile> {
    const { path, found } = file;
    const content = (await readUnchanged(file, found).catch(whenGone)) ?? whenGone();
    if (needsLargeFileStorage(path, content)) throw new VerdalError('remote-git-lfs-unsupported');
    const digest = hash('sha256', content);
    await keep(digest, content);
    return { path, digest, bytes: content.length, executable: isExecutable(found) };
  }
}

/** Whether git would find only a hint in its place, and the content with another program. */
function needsLargeFileStorage(path: string, content: Uint8Array): boolean {
  const text = () => Buffer.from(content).toString();
  if (path === '.gitattributes') return LFS_FILTER.test(text());
  return content.length <= LFS_POINTER_BYTES_MAX && text().startsWith(LFS_POINTER);
}

function whenGone(error?: unknown): never {
  if (codeOf(error) === 'EACCES' || codeOf(error) === 'EPERM') {
    throw new VerdalError('transfer-file-unreadable', undefined, { cause: error });
  }
  throw new VerdalError('transfer-file-changed');
}
