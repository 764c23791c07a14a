/**
 * Folders that stay the same ones while somebody works in them. An agent may put a link in the place
 * of any folder at any moment: what goes through a held one still happens where it was allowed.
 */
import { constants } from 'node:fs';
import { type FileHandle, lstat, open, readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../../../shared/node/file-errors.ts';
import { FileAccessError } from './file-access.ts';

export interface HeldFolder extends AsyncDisposable {
  /** Leads to this very folder, whatever takes its place. Only Linux has such paths. */
  readonly path: string;
  /** Its real path when it was taken. */
  readonly place: string;
}

/** A file, a folder or a link by its name in a held folder. */
export interface HeldEntry {
  readonly folder: HeldFolder;
  readonly name: string;
}

const FOLDER_FLAGS = constants.O_RDONLY | (constants.O_DIRECTORY ?? 0);

/** Takes a real path, and fails when a link on the way leads elsewhere by now. */
export async function holdFolder(place: string): Promise<HeldFolder> {
  if (process.platform !== 'linux') return folderByPath(place);
  const folder = await open(place, FOLDER_FLAGS).catch((error: unknown) => {
    throw codeOf(error) === 'ENOTDIR' ? new FileAccessError() : error;
  });
  try {
    if ((await openedPlace(folder, place)) === place) return heldBy(folder, place);
    // Fails by itself for a folder that was removed a moment ago.
    await lstat(place);
    throw new FileAccessError();
  } catch (error) {
    await folder.close();
    throw error;
  }
}

/** Fails for a link. */
export async function holdSubfolder({ folder, name }: HeldEntry): Promise<HeldFolder> {
  const place = join(folder.place, name);
  if (process.platform !== 'linux') return folderByPath(place);
  return heldBy(await open(join(folder.path, name), FOLDER_FLAGS | constants.O_NOFOLLOW), place);
}

export function heldPath({ folder, name }: HeldEntry): string {
  return join(folder.path, name);
}

export function entryPlace({ folder, name }: HeldEntry): string {
  return join(folder.place, name);
}

/** Where the system itself knows an open file or folder to be; only Linux tells. */
export async function openedPlace(opened: FileHandle, place: string): Promise<string> {
  return process.platform === 'linux' ? readlink(pathOfOpened(opened, place)) : place;
}

/** Leads to the open file itself, also for programs that this one has started. */
export function pathOfOpened(opened: FileHandle, path: string): string {
  return process.platform === 'linux' ? `/proc/${process.pid}/fd/${opened.fd}` : path;
}

function heldBy(folder: FileHandle, place: string): HeldFolder {
  return {
    path: pathOfOpened(folder, place),
    place,
    [Symbol.asyncDispose]: () => folder.close(),
  };
}

async function folderByPath(place: string): Promise<HeldFolder> {
  if (!(await lstat(place)).isDirectory()) throw new FileAccessError();
  return { path: place, place, async [Symbol.asyncDispose]() {} };
}
