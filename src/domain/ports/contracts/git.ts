import type {
  BranchList,
  CommitResult,
  FileDiff,
  PullResult,
  PushResult,
  RepositoryChanges,
} from '../../git/repository-changes.ts';

export interface GitContract {
  /** Null for a folder that no repository holds. */
  changes(folder: string): RepositoryChanges | null;
  diff(folder: string, file: string): FileDiff;
  commit(folder: string, message: string, files: readonly string[]): CommitResult;
  push(folder: string): PushResult;
  pull(folder: string): PullResult;
  /** Null for a folder that is no repository of its own. */
  branches(folder: string): BranchList | null;
  checkout(folder: string, branch: string): BranchList;
  createBranch(folder: string, name: string, base: string | null): BranchList;
}
