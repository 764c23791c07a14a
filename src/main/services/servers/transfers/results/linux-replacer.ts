/**
 * Changes files through held folders, so that no link that takes the place of one leads elsewhere.
 * A file comes under its name by a link, which never takes the place of another that is there.
 */
import { hash, randomBytes } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, link, lstat, mkdir, open, readdir, rename, rm, stat } from 'node:fs/promises';
import { VerdalError } from '../../../../../domain/ports/port-errors.ts';
import {
  TRANSFER_BLOCK_BYTES_MAX,
  transferPathSchema,
} from '../../../../../domain/servers/transfer-manifest.ts';
import { codeOf, tolerateMissing } from '../../../../../shared/node/file-errors.ts';
import { isSameFile } from '../../../files/file-identity.ts';
import { type HeldEntry, heldPath, holdSubfolder } from '../../../files/held-folder.ts';
import { type GrantedFolder, holdRoot } from '../granted-folder.ts';
import { isExecutable, readUnchanged } from '../read-unchanged.ts';
import { readContent } from '../staged-blocks.ts';
import {
  type FileReplacer,
  type MutationChecks,
  setAsidePrefix,
  type TransferMutation,
} from './file-replacer.ts';
import type { FileContent } from './local-files.ts';
import type { FileVersion } from './merge-versions.ts';

const OWN_NAME = '.tarn-';

export const LINUX_REPLACER: FileReplacer = {
  mutate: (mutation, checks) =>
    withMutationPath(mutation, mutation.relative, target => {
      checks.stillGranted();
      return mutation.operation === 'apply'
        ? apply(target, mutation, checks)
        : recover(target, mutation);
    }),
  [Symbol.dispose]() {},
};

async function apply(
  target: HeldEntry,
  { expected, expectedExecutable, desired, blob, backup, witness, executable }: TransferMutation,
  { onBackedUp }: MutationChecks,
): Promise<void> {
  const before = { digest: expected, executable: expectedExecutable };
  const old = await readMutation(target);
  if (!isVersion(old, before)) throw new VerdalError('local-file-changed-after-review');
  const next = blob !== null && desired !== null ? await readContent(blob, desired) : null;
  const aside = { ...target, name: witness };
  if (old) {
    await writeNew(backup, old.bytes, 0o600);
    await rename(heldPath(target), heldPath(aside));
  }
  try {
    // Somebody may have saved the file just before it was moved.
    if (old && !isVersion(await readMutation(aside), before)) {
      throw new VerdalError('local-file-raced-during-apply');
    }
    await onBackedUp();
    const temporary = { ...target, name: newName(witness) };
    if (next) await installMutation(target, temporary, { bytes: next, executable });
  } catch (error) {
    if (old) await restoreWitness(aside, target);
    throw error;
  }
}

async function recover(target: HeldEntry, mutation: TransferMutation): Promise<void> {
  const { expected, expectedExecutable, desired, desiredExecutable, witness, interrupted } =
    mutation;
  const before = { digest: expected, executable: expectedExecutable };
  const current = await readMutation(target, { links: true });
  const kept = await readMutation({ ...target, name: witness }, { links: true });
  const isBack = isVersion(current, before);
  const isResult = isVersion(current, { digest: desired, executable: desiredExecutable });
  const isLost = !current && kept && interrupted;
  if (!isBack && !isResult && !isLost) throw new VerdalError('newer-local-change-preserved');
  const old = kept ?? (await backedUp(mutation));
  if (!isVersion(old, before)) throw new VerdalError('recovery-original-mismatch');

  const aside = {
    ...target,
    name: setAsidePrefix(witness) + randomBytes(8).toString('hex'),
  };
  const moves = current !== null && !isBack;
  if (moves) await rename(heldPath(target), heldPath(aside));
  try {
    const moved = moves ? await readMutation(aside, { links: true }) : current;
    if (current && !isVersion(moved, versionOf(current))) {
      throw new VerdalError('recovery-local-race');
    }
    const temporary = { ...target, name: `.tarn-recovery-${randomBytes(16).toString('hex')}` };
    if (old && !isBack) await installMutation(target, temporary, old);
  } catch (error) {
    if (moves) await restoreWitness(aside, target);
    throw error;
  }
  await rm(heldPath({ ...target, name: newName(witness) }), { force: true });
  await dropSpareNames(target);
}

async function backedUp({
  expected,
  expectedExecutable,
  backup,
}: TransferMutation): Promise<FileContent | null> {
  if (expected === null) return null;
  return { bytes: await readContent(backup, expected), executable: expectedExecutable ?? false };
}

/** Works on the entry in the very folder that was granted; missing folders on the way are made. */
async function withMutationPath<Result>(
  root: GrantedFolder,
  path: string,
  work: (target: HeldEntry) => Promise<Result>,
): Promise<Result> {
  const parts = transferPathSchema.parse(path).split('/');
  const name = parts.pop() ?? '';
  await using folders = new AsyncDisposableStack();
  let folder = folders.use(await holdRoot(root));
  for (const part of parts) {
    const inner = { folder, name: part };
    await mkdir(heldPath(inner), { mode: 0o700 }).catch(tolerateExisting);
    folder = folders.use(await holdSubfolder(inner).catch(refuseParent));
    const { dev } = await stat(folder.path, { bigint: true });
    if (String(dev) !== root.rootDev) refuseParent();
  }
  return await work({ folder, name });
}

/** Null when there is no file. Of several names of one, others may lie outside. */
async function readMutation(entry: HeldEntry, { links = false } = {}): Promise<FileContent | null> {
  const found = await lstat(heldPath(entry), { bigint: true }).catch(tolerateMissing);
  if (!found) return null;
  const isSafe = found.isFile() && (links || found.nlink === 1n);
  if (!isSafe || found.size > TRANSFER_BLOCK_BYTES_MAX) throw new VerdalError('apply-unsafe-file');
  const bytes = await readUnchanged(entry, found);
  if (!bytes) throw new VerdalError('apply-file-raced');
  return { bytes, executable: isExecutable(found) };
}

async function installMutation(
  target: HeldEntry,
  temporary: HeldEntry,
  { bytes, executable }: FileContent,
): Promise<void> {
  try {
    await writeNew(heldPath(temporary), bytes, executable ? 0o700 : 0o600);
    await link(heldPath(temporary), heldPath(target));
  } finally {
    await rm(heldPath(temporary), { force: true }).catch(() => {});
  }
}

async function writeNew(path: string, bytes: Uint8Array, mode: number): Promise<void> {
  await using file = await open(path, 'wx', mode);
  await file.chmod(mode);
  await file.writeFile(bytes);
  await file.sync();
}

/** Gives a file its name back, unless another has taken it: then both stay. */
async function restoreWitness(aside: HeldEntry, target: HeldEntry): Promise<void> {
  const [from, to] = [heldPath(aside), heldPath(target)];
  try {
    await link(from, to).catch(async (error: unknown) => {
      if (codeOf(error) !== 'EPERM') throw error;
      // Folders have one name only, and on some disks files do, too.
      if ((await lstat(from)).isDirectory()) await rename(from, to);
      else await copyFile(from, to, constants.COPYFILE_EXCL);
    });
    await rm(from, { force: true });
  } catch {
    // The failure that led here is the one to tell.
  }
}

/** A stop between two steps can leave a file with a second name, under which nobody looks for it. */
async function dropSpareNames(target: HeldEntry): Promise<void> {
  const found = await lstat(heldPath(target), { bigint: true }).catch(tolerateMissing);
  if (!found || found.nlink === 1n) return;
  for (const name of await readdir(target.folder.path)) {
    const entry = { ...target, name };
    if (!name.startsWith(OWN_NAME) || name === target.name) continue;
    const other = await lstat(heldPath(entry), { bigint: true }).catch(tolerateMissing);
    if (other && isSameFile(other, found)) await rm(heldPath(entry), { force: true });
  }
}

function newName(witness: string): string {
  return witness.replace('old', 'new');
}

function versionOf({ bytes, executable }: FileContent): FileVersion {
  return { digest: hash('sha256', bytes), executable };
}

function isVersion(content: FileContent | null, { digest, executable }: FileVersion): boolean {
  if (!content) return digest === null;
  return content.executable === executable && hash('sha256', content.bytes) === digest;
}

function tolerateExisting(error: unknown): void {
  if (codeOf(error) !== 'EEXIST') throw error;
}

function refuseParent(cause?: unknown): never {
  throw new VerdalError('apply-parent-mount-refused', undefined, { cause });
}
