import type { PullResult } from '../../../domain/git/repository-changes.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { gitFailure } from './git-failure.ts';
import type { GuardedRepository } from './guarded-repository.ts';
import { checkedRepository, openFor, runRemotely } from './remote-branch.ts';
import { valuesOf } from './repository-settings.ts';

/** Takes over what is new on the remote, where that needs no merge and overwrites nothing. */
export async function pullBranch(root: string): Promise<PullResult> {
  const checked = await checkedRepository(root, 'pull');
  const { description, branch, remote, upstream } = checked;
  if (upstream === null) throw new VerdalError('pull-no-upstream');
  const [url] = valuesOf(description.settings, `remote.${remote}.url`);
  if (!url) throw new VerdalError('pull-no-remote');
  await using repository = await openFor(checked, url);
  const before = await headOf(repository);
  await runOrFail(repository, ['fetch', '--no-recurse-submodules', '--', remote, upstream]);
  // A plain pull would overwrite files that git ignores.
  const careful = ['--ff-only', '--no-overwrite-ignore', '--no-stat', '--no-verify-signatures'];
  await runOrFail(repository, ['merge', ...careful, 'FETCH_HEAD']);
  const after = await headOf(repository);
  return {
    branch,
    remote,
    upToDate: before === after,
    commits: await countCommits(repository, before, after),
  };
}

async function runOrFail(repository: GuardedRepository, args: readonly string[]): Promise<void> {
  const result = await runRemotely(repository, args);
  if (result.code !== 0) throw gitFailure('pull', result);
}

async function headOf(repository: GuardedRepository): Promise<string | null> {
  const { stdout } = await repository.run(['rev-parse', '--verify', '--quiet', 'HEAD']);
  return stdout.trim() || null;
}

async function countCommits(
  repository: GuardedRepository,
  from: string | null,
  to: string | null,
): Promise<number | null> {
  if (from === to) return 0;
  if (from === null || to === null) return null;
  const { code, stdout } = await repository.run(['rev-list', '--count', `${from}..${to}`]);
  return code === 0 ? Number(stdout) : null;
}
