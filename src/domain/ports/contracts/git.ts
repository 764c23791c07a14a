export interface GitContract {
  createBranch(folder: string, name: string, base: string | null): unknown;
}
