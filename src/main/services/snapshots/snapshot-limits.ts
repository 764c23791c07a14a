export interface SnapshotLimits {
  /** A larger file is not recorded. */
  readonly fileBytes: number;
  /** A folder with more files is not recorded. */
  readonly files: number;
  /** Nor one of which more is to be copied at once: every chat has a copy of its own. */
  readonly bytes: number;
  /** The application's own data, which no snapshot holds. */
  readonly ownFolders: readonly string[];
}
