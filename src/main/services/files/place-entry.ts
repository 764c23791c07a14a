/** Gives a file or folder another place, and never that of something else. */
import { closeSync, lstatSync, mkdirSync, openSync, renameSync, rmdirSync, rmSync } from 'node:fs';
import { access, constants, lstat, mkdtemp, readdir } from 'node:fs/promises';
import { basename } from 'node:path';
import { codeOf, tolerateMissing } from '../../../shared/node/file-errors.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { copyTree, removeTree } from './copy-tree.ts';
import { EntryError } from './entry-error.ts';
import { isSameFile } from './file-identity.ts';
import { entryPlace, type HeldEntry, heldPath, holdSubfolder } from './held-folder.ts';
import { pathCaseKey } from './paths.ts';

/** What is on its way to one place waits for each other, for the whole process. */
const placements = new SerialQueue();

export function placeEntry(entry: HeldEntry, destination: HeldEntry): Promise<void> {
  return placements.run(pathCaseKey(entryPlace(destination)), async () => {
    if (await changesOnlyLetterCase(entry, destination)) {
      renameSync(heldPath(entry), heldPath(destination));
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
function renameToFreeName(entry: HeldEntry, destination: HeldEntry): void {
  const [from, to] = [heldPath(entry), heldPath(destination)];
  const release = claimName(to, lstatSync(from).isDirectory());
  try {
    renameSync(from, to);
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
async function changesOnlyLetterCase(entry: HeldEntry, destination: HeldEntry): Promise<boolean> {
  const [name, wanted] = [entry.name, destination.name];
  if (name.toLowerCase() !== wanted.toLowerCase()) return false;
  if (entry.folder.place !== destination.folder.place) return false;
  const found = await lstat(heldPath(destination), { bigint: true }).catch(tolerateMissing);
  if (!found || !isSameFile(found, await lstat(heldPath(entry), { bigint: true }))) return false;
  const names = await readdir(entry.folder.path);
  return names.includes(name) && !names.includes(wanted);
}

/** The entry appears at its destination whole or not at all, and leaves its old place after that. */
async function moveAcrossVolumes(entry: HeldEntry, destination: HeldEntry): Promise<void> {
  // It would otherwise turn out after the copy that the entry cannot leave its folder.
  await access(entry.folder.path, constants.W_OK);
  const { folder } = destination;
  const staging = {
    folder,
    name: basename(await mkdtemp(heldPath({ folder, name: '.tarn-move-' }))),
  };
  try {
    await using inside = await holdSubfolder(staging);
    const copy = { folder: inside, name: 'entry' };
    await copyTree(entry, copy);
    renameToFreeName(copy, destination);
    await removeTree(entry);
  } finally {
    await removeTree(staging).catch(() => {});
  }
}
