/** Records all files of a folder in its store; what was not touched since the last time is not read. */
import { statfsSync } from 'node:fs';
import type { RecordedFolder } from '../../../domain/git/folder-snapshots.ts';
import { filesIn, readContent } from './folder-reading.ts';
import { ObjectStore } from './objects/object-store.ts';
import { FilesToRecord, recordedFile } from './recorded-files.ts';
import { FilesBeingSeen, SeenFiles } from './seen-files.ts';
import type { SnapshotLimits } from './snapshot-limits.ts';

export interface FolderToRecord {
  readonly gitdir: string;
  readonly folder: string;
  readonly limits: SnapshotLimits;
}

/** Null when there is too much in the folder. */
export function recordFolder(task: FolderToRecord): RecordedFolder | null {
  const { gitdir } = task;
  const store = ObjectStore.openOrCreate(gitdir);
  const seen = SeenFiles.read(gitdir);
  const known = seen && recordSeen(task, store, seen.ignoring, seen);
  if (known) return known;
  SeenFiles.forget(gitdir);
  // What a folder keeps from git can be made anew: better without that than not at all.
  const ignoring = [false, true].find(ignoring => fits(task, ignoring));
  return ignoring === undefined ? null : recordSeen(task, store, ignoring, null);
}

/** Reads no file: a folder that is too large must not cost more than this each time. */
function fits({ gitdir, folder, limits }: FolderToRecord, ignoring: boolean): boolean {
  const room = roomFor(limits, gitdir);
  for (const { stats } of filesIn(folder, { ...limits, ignoring })) {
    if (stats && !room(stats.size)) return false;
  }
  return true;
}

function recordSeen(
  { gitdir, folder, limits }: FolderToRecord,
  store: ObjectStore,
  ignoring: boolean,
  seen: SeenFiles | null,
): RecordedFolder | null {
  const room = roomFor(limits, gitdir);
  const files = new FilesToRecord();
  const skipped: string[] = [];
  const seenNow = new FilesBeingSeen(seen);
  for (const { file, parent, name, place, stats } of filesIn(folder, { ...limits, ignoring })) {
    const isFolder = stats?.isDirectory() === true;
    const known = stats && seen && !isFolder ? seen.placeOf(file, stats) : -1;
    // The store has a copy of what is known.
    if (stats && !room(known >= 0 ? 0 : stats.size)) return null;
    if (isFolder) {
      files.addFolder(`${file}/`);
      continue;
    }
    if (stats && seen && known >= 0) {
      files.add(parent, name, recordedFile(seen.idAt(known), stats));
      seenNow.addKnown(known);
      continue;
    }
    const content = stats && readContent(place, stats, limits.fileBytes);
    if (!content) {
      skipped.push(file);
      continue;
    }
    const id = store.add({ type: 'blob', data: content.data });
    files.add(parent, name, recordedFile(id, content.stats));
    seenNow.add(file, id, content.stats);
  }
  const commit = files.commit(store, Date.now());
  seenNow.write(gitdir, ignoring);
  return { folder, commit, ...(skipped.length > 0 && { skipped }) };
}

/** Counts files and what is to be copied of them; false from the file on that is too much. */
function roomFor(
  { files, bytes, fileBytes }: SnapshotLimits,
  gitdir: string,
): (size: number) => boolean {
  const { bavail, bsize } = statfsSync(gitdir);
  let filesLeft = files;
  // Nobody's disk is filled up for an undo.
  let bytesLeft = Math.min(bytes, (bavail * bsize) / 2);
  return size => {
    filesLeft -= 1;
    if (size <= fileBytes) bytesLeft -= size;
    return filesLeft >= 0 && bytesLeft >= 0;
  };
}
