/** Renames, moves and deletes what lies inside the granted folders and the chats' work folders. */
import { lstat, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { entryNameProblem } from '../../../domain/files/workspace-names.ts';
import { removeTree } from './copy-tree.ts';
import { EntryError } from './entry-error.ts';
import { type FileAccess, FileAccessError } from './file-access.ts';
import { entryPlace, type HeldEntry, heldPath, holdFolder } from './held-folder.ts';
import { canonicalPath, isInside, isInsideAny } from './paths.ts';
import { placeEntry } from './place-entry.ts';
import { insideGitDir } from './workspace-files.ts';

/** Answers the new path. */
export async function renameEntry(
  access: FileAccess,
  target: string,
  name: string,
): Promise<string> {
  if (entryNameProblem(name)) throw new EntryError('file-entry-name-invalid');
  return changeEntry(access, target, entry =>
    placeChecked(access, entry, { folder: entry.folder, name }),
  );
}

/** Answers the new path. */
export async function moveEntry(
  access: FileAccess,
  target: string,
  folder: string,
): Promise<string> {
  return changeEntry(access, target, async entry => {
    const place = await access.resolve(folder);
    if (!(await stat(place)).isDirectory()) throw new EntryError('file-entry-protected');
    if (isInside(place, entryPlace(entry))) throw new EntryError('file-entry-into-itself');
    await using newFolder = await holdFolder(place);
    return await placeChecked(access, entry, { folder: newFolder, name: entry.name });
  });
}

/** Deletes for good only where there is no trash. */
export async function removeEntry(
  access: FileAccess,
  target: string,
  trash?: (path: string) => Promise<void>,
): Promise<'trash' | 'deleted'> {
  return changeEntry(access, target, async entry => {
    if (trash) {
      // The usual path may lead elsewhere by now.
      await trash(heldPath(entry));
      return 'trash';
    }
    await removeTree(entry);
    return 'deleted';
  });
}

async function placeChecked(
  access: FileAccess,
  entry: HeldEntry,
  destination: HeldEntry,
): Promise<string> {
  const place = entryPlace(destination);
  if (place === entryPlace(entry)) return place;
  await assertChangeable(access, place);
  await placeEntry(entry, destination);
  return place;
}

/**
 * Changes the entry where it really lies. A link is an entry of its own: what it points to stays as
 * it is.
 */
async function changeEntry<Result>(
  access: FileAccess,
  target: string,
  change: (entry: HeldEntry) => Promise<Result>,
): Promise<Result> {
  if (!isAbsolute(target)) throw new FileAccessError('path must be absolute');
  const path = resolve(target);
  const [parent, name] = [dirname(path), basename(path)];
  // A granted folder often lies in none: it is refused as what it is, not for its place.
  if (name === '' || holdsAny(join(canonicalPath(parent), name), await access.roots())) {
    throw new EntryError('file-entry-protected');
  }
  await using folder = await holdFolder(await access.resolve(parent));
  const entry = { folder, name };
  if (!(await lstat(heldPath(entry)).catch(() => null))) throw new EntryError('file-entry-missing');
  await assertChangeable(access, entryPlace(entry));
  return await change(entry);
}

/** The places that the application and git rely on stay what they are. */
async function assertChangeable(access: FileAccess, entry: string): Promise<void> {
  const [roots, workRoot] = await Promise.all([access.roots(), access.workRoot()]);
  const isChatFolder = isInside(workRoot, dirname(entry));
  const changeable = isInsideAny(entry, roots) && !holdsAny(entry, roots);
  if (!changeable || isChatFolder || insideGitDir(entry)) {
    throw new EntryError('file-entry-protected');
  }
}

function holdsAny(entry: string, roots: readonly string[]): boolean {
  return roots.some(root => isInside(root, entry));
}
