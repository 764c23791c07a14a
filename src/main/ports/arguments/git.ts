import type { FamilyParsers } from '../argument-parser.ts';
import { branchName, commitMessage, commitPaths, repoPath } from '../validators/git.ts';
import { path } from '../validators/port-parsers.ts';

/** Without one the new branch starts where the folder is. */
function base(value: unknown): string | null {
  return value === undefined || value === null ? null : branchName(value);
}

export const GIT_ARGUMENTS = {
  changes: [path],
  diff: [path, repoPath],
  commit: [path, commitMessage, commitPaths],
  push: [path],
  pull: [path],
  branches: [path],
  checkout: [path, branchName],
  createBranch: [path, branchName, base],
} as const satisfies FamilyParsers<'git'>;
