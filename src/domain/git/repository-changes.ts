/** What the user sees of a repository: its changed files, their lines, its branches and commits. */
import type { FileDiffHunk } from './diff-text.ts';

export type ChangeStatus = 'added' | 'modified' | 'deleted' | 'untracked';

export interface FileChange {
  /** From the top of the repository, with "/" between the names. */
  readonly path: string;
  readonly status: ChangeStatus;
  readonly additions: number;
  readonly deletions: number;
  readonly binary: boolean;
}

export interface RepositoryChanges {
  readonly root: string;
  /** Null while no branch is checked out. */
  readonly branch: string | null;
  /** Commits that the branch's counterpart on the remote lacks; null when there is none. */
  readonly ahead?: number | null | undefined;
  readonly changes: readonly FileChange[];
  /** The lines of some files were not counted. */
  readonly truncated: boolean;
}

export interface NumberedLine {
  readonly kind: 'add' | 'del' | 'ctx';
  readonly text: string;
  /** Null for a line that the old file lacks. */
  readonly oldNo: number | null;
  readonly newNo: number | null;
}

export interface NumberedHunk extends FileDiffHunk {
  readonly lines: readonly NumberedLine[];
}

export interface FileDiff {
  readonly path: string;
  readonly status: ChangeStatus;
  readonly binary: boolean;
  /** Lines are missing. */
  readonly truncated: boolean;
  readonly hunks: readonly NumberedHunk[];
}

export interface BranchList {
  readonly root: string;
  readonly current: string | null;
  /** The short id of the commit that is checked out; null before the first one. */
  readonly head?: string | null | undefined;
  readonly branches: readonly string[];
}

export interface CommitResult {
  readonly oid: string;
  readonly summary: string;
}

export interface PushResult {
  readonly branch: string;
  readonly remote: string;
  /** The remote had every commit already. */
  readonly upToDate: boolean;
}

export interface PullResult extends PushResult {
  /** How many came; null when nobody could count them. */
  readonly commits: number | null;
}
