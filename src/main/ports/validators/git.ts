/** The checks of what is asked of a repository. */
import { branchNameProblem } from '../../../domain/files/workspace-names.ts';
import { fail, filledText, str } from './ipc-validate.ts';

const REPO_PATH_MAX = 1024;
const BRANCH_NAME_MAX = 200;
const COMMIT_MESSAGE_MAX = 500;

/** A file by its way from the top of the repository, which it can't leave. */
export function repoPath(value: unknown): string {
  const path = str(value, 'filepath', REPO_PATH_MAX);
  const leadsAstray = path.split(/[/\\]/).some(segment => segment === '' || segment === '..');
  return leadsAstray || path.includes('\0') ? fail('filepath') : path;
}

export function branchName(value: unknown): string {
  const name = str(value, 'branch', BRANCH_NAME_MAX).trim();
  return branchNameProblem(name) === null ? name : fail('branch');
}

export function commitMessage(value: unknown): string {
  return filledText(value, 'message', COMMIT_MESSAGE_MAX);
}

/** All that the user chose: a commit that lacks some of it would still look like a success. */
export function commitPaths(value: unknown): readonly string[] {
  return Array.isArray(value) ? value.map(repoPath) : fail('paths');
}
