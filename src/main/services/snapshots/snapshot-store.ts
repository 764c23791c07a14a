/** The operations on one store, in the thread of snapshots. Only `snapshotRestore` writes into the user's folders. */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import type {
  RecordedFolder,
  SnapshotChange,
  SnapshotFolder,
} from '../../../domain/git/folder-snapshots.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { folderChanges } from './folder-changes.ts';
import { recordFolder } from './folder-recording.ts';
import { type FolderRestore, FolderRestoring } from './folder-restoring.ts';
import { ObjectStore } from './objects/object-store.ts';
import { committed } from './recorded-files.ts';
import type { SnapshotLimits } from './snapshot-limits.ts';
import type { SnapshotReply } from './snapshot-reply.ts';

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

/** Gives the whole paths of what was not put back. One that fails never stops the others. */
export function snapshotRestore(
  restores: readonly FolderRestore[],
  maxBytes: number,
): SnapshotReply<readonly string[]> {
  const replies = restores.map(restore => {
    try {
      return new FolderRestoring(restore).run(maxBytes);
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
