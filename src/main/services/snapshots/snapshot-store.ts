/** The operations on one store, in the thread of snapshots. Only `snapshotRestore` writes into the user's folders. */
import { mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type {
  RecordedFolder,
  SnapshotChange,
  SnapshotFolder,
} from '../../../domain/git/folder-snapshots.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { realPlace } from '../files/paths.ts';
import { removeEmptied, restoreFile } from './file-restoring.ts';
import { folderChanges } from './folder-changes.ts';
import { recordFolder } from './folder-recording.ts';
import { ObjectStore } from './objects/object-store.ts';
import { OpenFolder } from './open-folder.ts';
import { committed } from './recorded-files.ts';
import type { SnapshotLimits } from './snapshot-limits.ts';

export interface SnapshotReply<Value> {
  readonly value: Value;
  /** Lines for the log. */
  readonly notes: readonly string[];
}

/** Never fails: whoever works in the folder goes on, and can't undo what is done there. */
export function snapshotTake(
  gitdir: string,
  folder: string,
  limits: SnapshotLimits,
): SnapshotReply<SnapshotFolder> {
  const unreadable = { folder, commit: null, reason: 'unreadable' } as const;
  try {
    if (!statSync(folder).isDirectory()) return { value: unreadable, notes: [] };
    const value = recordFolder({ gitdir, folder, limits });
    return { value: value ?? { ...unreadable, reason: 'too-many-files' }, notes: [] };
  } catch (error) {
    return {
      value: unreadable,
      notes: [`snapshot of ${folder} not taken: ${messageOf(error)}`],
    };
  }
}

/** What has changed in the folder since it was recorded. */
export function snapshotChanges(
  gitdir: string,
  recorded: RecordedFolder,
  limits: SnapshotLimits,
): SnapshotReply<readonly SnapshotChange[]> {
  const { changes } = folderChanges(new ObjectStore(gitdir), recorded, limits);
  return { value: changes, notes: [] };
}

export interface KeptChanges {
  readonly changes: readonly SnapshotChange[];
  /** The changed files as they are now; null when nothing has changed. */
  readonly kept: string | null;
}

/** The same, and records all that has changed: from then on it can be replaced without loss. */
export function snapshotKeepChanges(
  gitdir: string,
  recorded: RecordedFolder,
  limits: SnapshotLimits,
): SnapshotReply<KeptChanges> {
  const store = new ObjectStore(gitdir);
  const { changes, present } = folderChanges(store, recorded, limits, blob => store.add(blob));
  const kept = changes.length > 0 ? present.commit(store, Date.now()) : null;
  return { value: { changes, kept }, notes: [] };
}

/** The file as it was recorded; null when it wasn't. */
export function snapshotBefore(
  gitdir: string,
  folder: string,
  commit: string,
  file: string,
): SnapshotReply<Uint8Array | null> {
  try {
    const store = new ObjectStore(gitdir);
    const recorded = committed(store, commit).files.get(file);
    if (!recorded) return { value: null, notes: [] };
    const value = store.read(recorded.id, 'blob');
    if (!value) throw new Error('snapshot-blob-unavailable');
    return { value, notes: [] };
  } catch (error) {
    const note = `snapshot read of ${file} in ${folder} failed: ${messageOf(error)}`;
    return { value: null, notes: [note] };
  }
}

export interface FolderRestore {
  readonly gitdir: string;
  readonly folder: string;
  /** Paths in the folder. */
  readonly files: readonly string[];
  /** The commit that has them as they shall be. */
  readonly wanted: string;
  /** The commit that has them as they are now: what it doesn't hold is left alone. */
  readonly kept: string;
}

/** Gives the whole paths of what was not put back. One that fails never stops the others. */
export function snapshotRestore(
  restores: readonly FolderRestore[],
  maxBytes: number,
): SnapshotReply<readonly string[]> {
  const replies = restores.map(restore => {
    try {
      return restoreFolder(restore, maxBytes);
    } catch (error) {
      const { folder, files } = restore;
      const note = `snapshot restore of ${folder}: ${messageOf(error)}`;
      return { value: files.map(file => join(folder, file)), notes: [note] };
    }
  });
  return {
    value: replies.flatMap(({ value }) => value),
    notes: replies.flatMap(({ notes }) => notes),
  };
}

function restoreFolder(
  { gitdir, folder, files, wanted, kept }: FolderRestore,
  maxBytes: number,
): SnapshotReply<readonly string[]> {
  const store = new ObjectStore(gitdir);
  const wantedState = committed(store, wanted);
  const keptState = committed(store, kept);
  const restores = files.map(file => ({
    file,
    wanted: wantedState.files.get(file) ?? null,
    kept: keptState.files.get(file) ?? null,
  }));
  // First what goes: it may stand where a folder was, or in a folder where a file was.
  restores.sort((one, other) => Number(one.wanted !== null) - Number(other.wanted !== null));
  // The agent may have removed the folder itself.
  if (realPlace(folder) === folder) mkdirSync(folder, { recursive: true });
  using root = OpenFolder.at(folder);
  if (!root) throw new Error('folder-missing');
  const left: string[] = [];
  const notes: string[] = [];
  for (const restore of restores) {
    const path = join(folder, restore.file);
    try {
      if (!restoreFile(store, root, restore, maxBytes)) left.push(path);
      else if (!restore.wanted) removeEmptied(root, restore.file, wantedState.folders);
    } catch (error) {
      left.push(path);
      notes.push(`snapshot restore of ${path}: ${messageOf(error)}`);
    }
  }
  return { value: left, notes };
}
