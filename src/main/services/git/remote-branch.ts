/** Finds out which branch of which remote the current branch belongs to, before git goes there. */
import { join } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { describeRepository, type RepositoryDescription } from './describe-repository.ts';
import type { RemoteVerb } from './git-failure.ts';
import { GuardedRepository } from './guarded-repository.ts';
import { remotesOf } from './push-targets.ts';
import {
  harmless,
  lastValue,
  type RepositorySetting,
  unsafeConfigKey,
  valuesOf,
} from './repository-settings.ts';
import type { GitRunResult } from './run-git.ts';
import { entryAt } from './working-file.ts';

export interface CheckedRepository {
  readonly description: RepositoryDescription;
  readonly branch: string;
  readonly remote: string;
  /** The full name of its branch on that remote; null when it has none there. */
  readonly upstream: string | null;
}

const BRANCHES = 'refs/heads/';
const REMOTE_TIMEOUT_MS = 120_000;

/** Other ways lead to programs on this computer. */
const NETWORK = {
  'protocol.https.allow': 'always',
  'protocol.http.allow': 'always',
  'protocol.ssh.allow': 'always',
};

/**
 * Git would ignore what the repository's configuration says beyond the harmless settings, while the
 * user who wrote it expects it to count: such a repository is refused.
 */
export async function checkedRepository(
  root: string,
  verb: RemoteVerb,
): Promise<CheckedRepository> {
  const gitDir = join(root, '.git');
  const isPlain = (await entryAt(gitDir))?.isDirectory() ?? false;
  if (!isPlain || (await entryAt(join(gitDir, 'commondir')))) {
    throw new VerdalError(`${verb}-unsupported-repository`);
  }
  const description = await describeRepository(root);
  const { settings } = description;
  const names = settings.map(([name]) => name);
  const refused = unsafeConfigKey(names);
  if (refused) {
    const code = `${verb}-config-refused`;
    throw new VerdalError(code, `${code}: ${refused}`);
  }
  if (
    names.includes('extensions.worktreeconfig') &&
    (await entryAt(join(gitDir, 'config.worktree')))
  ) {
    throw new VerdalError(`${verb}-worktree-config-unsupported`);
  }
  const branch = await currentBranch(description);
  if (branch === null) throw new VerdalError(`${verb}-detached-head`);
  const tracked = lastValue(settings, `branch.${branch}.remote`);
  const remote = chosenRemote(remotesOf(settings), tracked);
  if (remote === undefined) throw new VerdalError(`${verb}-no-remote`);
  const merged = lastValue(settings, `branch.${branch}.merge`);
  const upstream = remote === tracked && merged?.startsWith(BRANCHES) ? merged : null;
  return { description, branch, remote, upstream };
}

/** The repository as git sees it while it goes to one address. */
export function openFor(
  { description, remote }: CheckedRepository,
  url: string,
): Promise<GuardedRepository> {
  const fetched = `remote.${remote}.fetch`;
  const settings: readonly RepositorySetting[] = [
    ...harmless(description.settings).filter(([name]) => !name.startsWith('remote.')),
    [`remote.${remote}.url`, url],
    ...valuesOf(description.settings, fetched).map((value): RepositorySetting => [fetched, value]),
  ];
  return GuardedRepository.open(description, settings);
}

export function runRemotely(
  repository: GuardedRepository,
  args: readonly string[],
): Promise<GitRunResult> {
  return repository.run(args, { settings: NETWORK, timeoutMs: REMOTE_TIMEOUT_MS });
}

async function currentBranch(description: RepositoryDescription): Promise<string | null> {
  await using repository = await GuardedRepository.open(description);
  const { stdout } = await repository.run(['symbolic-ref', '--quiet', 'HEAD']);
  return stdout.startsWith(BRANCHES) ? stdout.trimEnd().slice(BRANCHES.length) : null;
}

function chosenRemote(remotes: readonly string[], tracked: string | undefined): string | undefined {
  const preferred = [tracked, 'origin'].find(name => name !== undefined && remotes.includes(name));
  return preferred ?? (remotes.length === 1 ? remotes[0] : undefined);
}
