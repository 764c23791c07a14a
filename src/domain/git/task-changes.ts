/** What a task has done to its folders, and what an undo would do to them. */
import type { SnapshotChange, UnrecordedFolder, UnrecordedReason } from './folder-snapshots.ts';
import type { FileChange } from './repository-changes.ts';

export interface TaskChanges {
  /** Whether anything is known of how the folders were. */
  readonly recorded: boolean;
  readonly folders: readonly TaskFolderChanges[];
  readonly unrecorded: readonly Unrecorded[];
}

export interface TaskFolderChanges {
  readonly root: string;
  readonly branch: null;
  readonly changes: readonly FileChange[];
  /** The lines of some files were not counted. */
  readonly truncated: boolean;
}

export interface RevertPreview {
  readonly recorded: boolean;
  readonly files: readonly RevertedFile[];
  readonly unrecorded: readonly Unrecorded[];
}

/** A file that an undo puts back; an `unkept` one stays as it is. */
export type RevertedFile = Pick<SnapshotChange, 'path' | 'kind' | 'unkept'>;

export interface Unrecorded {
  readonly folder: string;
  readonly reason: UnrecordedReason;
}

export function unrecordedOf({ folder, reason }: UnrecordedFolder): Unrecorded {
  return { folder, reason };
}
