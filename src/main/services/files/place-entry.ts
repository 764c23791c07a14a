/** Gives a file or folder another place, and never that of something else. */
import { closeSync, lstatSync, mkdirSync, openSync, renameSync, rmdirSync, rmSync } from 'node:fs';
import { access, constants, lstat, mkdtemp, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { codeOf, tolerateMissing } from '../../../shared/node/file-errors.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { copyTree, removeTree } from './copy-tree.ts';
import { EntryError } from './entry-error.ts';
import { isSameFile } from './file-identity.ts';
import { pathCaseKey } from './paths.ts';

/** What is on its way to one place waits for each other, for the whole process. */
const placements = new SerialQueue();

export function placeEntry(entry: string, destination: string): Promise<void> {
  return placements.run(pathCaseKey(destination), async () => {
    if (await changesOnlyLetterCase(entry, destination)) {
      renameSync(entry, destination);
      return;
    }
    try {
      renameToFreeName(entry, destination);
    } catch (error) {
      if (codeOf(error) !== 'EXDEV') throw error;
      await moveAcrossVolumes(entry, destination);
    }
  });
}

/** A rename replaces what it finds, so it may find only what this put there itself. */
function renameToFreeName(entry: string, destination: string): void {
  const release = claimName(destination, lstatSync(entry).isDirectory());
  try {
    renameSync(entry, destination);
  } catch (error) {
    release();
    throw error;
  }
}

/** Fails when anybody has the name, also a program that took it a moment ago. */
function claimName(path: string, asFolder: boolean): () => void {
  try {
    if (asFolder) mkdirSync(path, 0o700);
    else closeSync(openSync(path, 'wx', 0o600));
  } catch (error) {
    throw codeOf(error) === 'EEXIST' ? new EntryError('file-entry-exists') : error;
  }
  const release = () => {
    try {
      if (asFolder) rmdirSync(path);
      else rmSync(path);
    } catch {
      // Somebody else uses it by now.
    }
  };
  // Windows puts no folder in the place of another, not even of an empty one.
  if (asFolder && process.platform === 'win32') release();
  return release;
}

/** Where letter case doesn't count, the entry itself is found under its new name. */
async function changesOnlyLetterCase(entry: string, destination: string): Promise<boolean> {
  const [name, wanted] = [basename(entry), basename(destination)];
  if (name.toLowerCase() !== wanted.toLowerCase()) return false;
  const folder = dirname(entry);
  if (folder !== dirname(destination)) return false;
  const found = await lstat(destination, { bigint: true }).catch(tolerateMissing);
  if (!found || !isSameFile(found, await lstat(entry, { bigint: true }))) return false;
  const names = await readdir(folder);
  return names.includes(name) && !names.includes(wanted);
}

/** The entry appears at its destination whole or not at all, and leaves its old place after that. */
async function moveAcrossVolumes(entry: string, destination: string): Promise<void> {
  // It would otherwise turn out after the copy that the entry cannot leave its folder.
  await access(dirname(entry), constants.W_OK);
  const staging = await mkdtemp(join(dirname(destination), '.tarn-move-'));
  try {
    const copy = join(staging, 'entry');
    await copyTree(entry, copy);
    renameToFreeName(copy, destination);
    await removeTree(entry);
  } finally {
    await removeTree(staging).catch(() => {});
  }
}
