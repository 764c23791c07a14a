export interface FoldersContract {
  list(): readonly string[];
  /** False when it was not granted. */
  revoke(path: string): boolean;
}
