/** The folders of this computer, one page at a time, for a picker on another one. */
import { lstat, opendir, realpath } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import type { PeerFolderPage } from '../../../domain/computers/peer-files.ts';

const SCANNED_MAX = 10_000;
const FOLDERS_MAX = 1000;
const FILES_MAX = 2000;

/** Null: the home folder. Hidden entries and links are left out. */
export async function browseDirectory(
  requested: string | null,
  withFiles: boolean,
): Promise<PeerFolderPage> {
  const path = await realpath(requested ?? homedir());
  const folders: string[] = [];
  const files: string[] = [];
  let scanned = 0;
  for await (const entry of await opendir(path)) {
    const { name } = entry;
    const isHidden = name.startsWith('.');
    if (!isHidden && entry.isDirectory() && folders.length < FOLDERS_MAX) folders.push(name);
    if (!isHidden && withFiles && entry.isFile() && files.length < FILES_MAX) files.push(name);
    scanned += 1;
    if (scanned >= SCANNED_MAX || (!withFiles && folders.length >= FOLDERS_MAX)) break;
  }
  const parent = dirname(path);
  const page = {
    path,
    parent: parent === path ? null : parent,
    folders: sorted(folders).map(name => ({ name, path: join(path, name) })),
  };
  if (!withFiles) return page;
  const measured = sorted(files).map(async name => {
    const file = join(path, name);
    return {
      name,
      path: file,
      size: await lstat(file).then(
        ({ size }) => size,
        () => 0,
      ),
    };
  });
  return { ...page, files: await Promise.all(measured) };
}

function sorted(names: readonly string[]): readonly string[] {
  return names.toSorted((one, other) => one.localeCompare(other));
}
