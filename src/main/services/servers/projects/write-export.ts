/**
 * Writes a project of a server into a new folder. What the server sends is anybody's: no name leads
 * out of that folder, and nothing that somebody puts there meanwhile is written through.
 */
import { hash } from 'node:crypto';
import { constants } from 'node:fs';
import { lstat, mkdir, mkdtemp, open, realpath, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { safeFileName } from '../../../../domain/files/file-names.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { TransferFile } from '../../../../domain/servers/transfer-manifest.ts';
import { codeOf } from '../../../../shared/node/file-errors.ts';
import { standsAt } from '../../files/file-identity.ts';
import {
  entryPlace,
  type HeldEntry,
  type HeldFolder,
  heldPath,
  holdFolder,
  holdSubfolder,
} from '../../files/held-folder.ts';
import { canonicalPath, isInside } from '../../files/paths.ts';
import { eachContent } from '../transfers/content-lanes.ts';
import type { ProjectExport } from './project-export.ts';

const DOWNLOAD_SUFFIX = '-download-';
/** For the suffix and the six characters after it. */
const DOWNLOAD_AFFIX_BYTES = 16;
const CREATE_FLAGS =
  constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL | (constants.O_NOFOLLOW ?? 0);

export interface ExportPlace {
  readonly parent: string;
  readonly name: string;
  /** Fails when nobody wants the files any more. */
  readonly assertWanted: () => void;
}

/** The real path of the folder in which the user wants the copy; never the original's own. */
export async function downloadParent(folder: string, source: string | null): Promise<string> {
  const parent = await realpath(folder);
  if (parent !== resolve(folder) || !(await lstat(folder)).isDirectory()) throw linkRefused();
  if (source !== null && isInside(parent, canonicalPath(source))) {
    throw new VerdalError('export-source-overwrite-refused');
  }
  return parent;
}

/** Gives the new folder. After a failure there is none. */
export async function writeExport(
  { manifest, readBlock }: Pick<ProjectExport, 'manifest' | 'readBlock'>,
  { parent, name, assertWanted }: ExportPlace,
): Promise<string> {
  const plain = name.replace(/[^\p{L}\p{N}_.-]/gu, '_');
  const label = safeFileName(plain, 'project', { affixBytes: DOWNLOAD_AFFIX_BYTES });
  const destination = await mkdtemp(join(parent, label + DOWNLOAD_SUFFIX));
  try {
    await using root = await holdFolder(destination);
    await eachContent(
      manifest.files,
      ({ bytes }) => bytes,
      async (file, stopped) => {
        assertWanted();
        const content = await readBlock(file.digest);
        assertWanted();
        stopped.throwIfAborted();
        if (content.length !== file.bytes || hash('sha256', content) !== file.digest) {
          throw new VerdalError('export-block-mismatch');
        }
        await writeInto(root, file, content);
      },
    );
    assertWanted();
    return destination;
  } catch (error) {
    await rm(destination, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
    throw error;
  }
}

async function writeInto(
  root: HeldFolder,
  { path, executable }: TransferFile,
  content: Uint8Array,
): Promise<void> {
  const parts = path.split('/');
  const name = parts.pop() ?? '';
  await using folders = new AsyncDisposableStack();
  let folder = root;
  for (const part of parts) folder = folders.use(await subfolder({ folder, name: part }));
  const entry = { folder, name };
  await using file = await open(heldPath(entry), CREATE_FLAGS, executable ? 0o700 : 0o600);
  const created = await file.stat({ bigint: true });
  const isInPlace =
    created.isFile() &&
    created.nlink === 1n &&
    (await realpath(folder.place).catch(() => null)) === folder.place &&
    (await standsAt(entryPlace(entry), created));
  if (!isInPlace) throw linkRefused();
  await file.writeFile(content);
}

async function subfolder(entry: HeldEntry): Promise<HeldFolder> {
  await mkdir(heldPath(entry), { mode: 0o700 }).catch(error => {
    if (codeOf(error) !== 'EEXIST') throw error;
  });
  return holdSubfolder(entry).catch(() => {
    throw linkRefused();
  });
}

function linkRefused(): VerdalError {
  return new VerdalError('export-parent-link-refused');
}
