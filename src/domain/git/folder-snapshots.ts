/** How the folders of a task were at one moment, and what has changed in them since. */

export interface FolderSnapshot {
  /** When it was finished. */
  readonly at: number;
  readonly folders: readonly SnapshotFolder[];
}

export type SnapshotFolder = RecordedFolder | UnrecordedFolder;

export interface RecordedFolder {
  /** Its real path. */
  readonly folder: string;
  readonly commit: string;
  /**
   * Files that were there and are not in the record, such as large ones, and folders that were passed
   * over with all that is in them. What became of them is not known.
   */
  readonly skipped?: readonly string[] | undefined;
}

export interface UnrecordedFolder {
  readonly folder: string;
  readonly commit: null;
  readonly reason: UnrecordedReason;
}

export type UnrecordedReason = 'too-many-files' | 'unreadable';

export interface SnapshotChange {
  readonly folder: string;
  /** Its path in the folder, with "/" between the names. */
  readonly file: string;
  /** Its whole path on this computer. */
  readonly path: string;
  readonly kind: 'added' | 'modified' | 'deleted';
  /** No copy of it as it is now can be kept, so it is never put back. */
  readonly unkept?: boolean | undefined;
}
