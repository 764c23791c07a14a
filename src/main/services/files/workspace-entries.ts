/** Renames, moves and deletes what lies inside the granted folders and the chats' work folders. */
import { lstat, rm, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, resolve } from 'node:path';
import { entryNameProblem } from '../../../domain/workspace-names.ts';
import { EntryError } from './entry-error.ts';
import { type FileAccess, FileAccessError } from './file-access.ts';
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
  const entry = await workspaceEntryOf(access, target);
  return placeChecked(access, entry, join(dirname(entry), name));
}

/** Answers the new path. */
export async function moveEntry(
  access: FileAccess,
  target: string,
  folder: string,
): Promise<string> {
  const entry = await workspaceEntryOf(access, target);
  const newFolder = await access.resolve(folder);
  if (!(await stat(newFolder)).isDirectory()) throw new EntryError('file-entry-protected');
  if (isInside(newFolder, entry)) throw new EntryError('file-entry-into-itself');
  return placeChecked(access, entry, join(newFolder, basename(entry)));
}

/** Deletes for good only where there is no trash. */
export async function removeEntry(
  access: FileAccess,
  target: string,
  trash?: (path: string) => Promise<void>,
): Promise<'trash' | 'deleted'> {
  const entry = await workspaceEntryOf(access, target);
  if (trash) {
    await trash(entry);
    return 'trash';
  }
  await rm(entry, { recursive: true });
  return 'deleted';
}

async function placeChecked(
  access: FileAccess,
  entry: string,
  destination: string,
): Promise<string> {
  if (destination === entry) return entry;
  await assertChangeable(access, destination);
  await placeEntry(entry, destination);
  return destination;
}

/** Where the entry really lies. A link is an entry of its own: what it points to stays as it is. */
async function workspaceEntryOf(access: FileAccess, target: string): Promise<string> {
  if (!isAbsolute(target)) throw new FileAccessError('path must be absolute');
  const path = resolve(target);
  const [folder, name] = [dirname(path), basename(path)];
  // A granted folder often lies in none: it is refused as what it is, not for its place.
  if (name === '' || holdsAny(join(canonicalPath(folder), name), await access.roots())) {
    throw new EntryError('file-entry-protected');
  }
  const entry = join(await access.resolve(folder), name);
  if (!(await lstat(entry).catch(() => null))) throw new EntryError('file-entry-missing');
  await assertChangeable(access, entry);
  return entry;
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
