export interface SnapshotLimits {
  /** A larger file is not recorded. */
  readonly fileBytes: number;
  /** A folder with more files is not recorded, nor one with more bytes in them. */
  readonly files: number;
  readonly bytes: number;
  /** The application's own data, which no snapshot holds. */
  readonly ownFolders: readonly string[];
}
