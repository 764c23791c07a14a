/**
 * What has changed in a folder since it was recorded. Every file is read: the answer decides what an
 * undo touches, and an edit can keep both the size and the time of a file.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { RecordedFolder, SnapshotChange } from '../../../domain/git/folder-snapshots.ts';
import { filesIn, readContent } from './folder-reading.ts';
import { type GitObject, objectId } from './objects/git-object.ts';
import type { ObjectStore } from './objects/object-store.ts';
import { committed, FilesToRecord, isSameRecord, recordedFile } from './recorded-files.ts';
import { skippedPaths } from './skipped-paths.ts';
import type { SnapshotLimits } from './snapshot-limits.ts';

export interface FolderChanges {
  readonly changes: readonly SnapshotChange[];
  /** The changed files as they are now; those that are gone are missing. */
  readonly present: FilesToRecord;
}

/** `keep` gets the content of every changed file. */
export function folderChanges(
  store: ObjectStore,
  { folder, commit, skipped }: RecordedFolder,
  limits: SnapshotLimits,
  keep: (content: GitObject) => void = () => {},
): FolderChanges {
  const changes: SnapshotChange[] = [];
  const present = new FilesToRecord();
  const missing = new Map(committed(store, commit).files);
  const add = (file: string, kind: SnapshotChange['kind'], unkept = false) =>
    changes.push({ folder, file, path: join(folder, file), kind, ...(unkept && { unkept }) });

  const unseen: string[] = [];
  const isSkipped = skippedPaths(skipped);
  const lost = new Set(skipped);
  const isLeftOut = (file: string) => {
    lost.delete(file);
    return isSkipped(file);
  };
  const rules = { ownFolders: limits.ownFolders, isLeftOut };
  // Who removes a folder removes all that was in it.
  const entries = existsSync(folder) ? filesIn(folder, rules) : [];
  for (const { file, parent, name, place, stats } of entries) {
    if (stats?.isDirectory()) continue;
    const before = missing.get(file) ?? null;
    missing.delete(file);
    const content = stats && readContent(place, stats, limits.fileBytes);
    if (!content) {
      // Whatever it is now, nobody could bring it back.
      if (before) add(file, 'modified', true);
      else if (stats?.isFile()) add(file, 'added', true);
      else if (!stats) unseen.push(file);
      continue;
    }
    const blob = { type: 'blob', data: content.data } as const;
    const now = recordedFile(objectId(blob), content.stats);
    if (isSameRecord(before, now)) continue;
    keep(blob);
    present.add(parent, name, now);
    add(file, before ? 'modified' : 'added');
  }
  const isUnseen = skippedPaths(unseen);
  for (const file of missing.keys()) if (!isUnseen(file)) add(file, 'deleted');
  // They were there, and no record has them.
  for (const file of lost) if (!isUnseen(file)) add(file, 'deleted', true);
  return { changes, present };
}
