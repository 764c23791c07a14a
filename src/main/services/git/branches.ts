/** Lists the branches of a working copy, and switches between them without losing anybody's work. */
import type { BranchList } from '../../../domain/git/repository-changes.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { GuardedRepository } from './guarded-repository.ts';
import {
  assertFiltersKnown,
  assertNothingUnfinished,
  changeRepository,
  MERGING,
  REBASING,
  writeFailure,
} from './repository-writes.ts';

const BRANCHES = 'refs/heads/';

export async function repoBranches(root: string): Promise<BranchList> {
  await using repository = await GuardedRepository.at(root);
  // Awaited here: the repository closes with this function.
  return await branchesOf(repository);
}

export function checkoutBranch(root: string, branch: string): Promise<BranchList> {
  return changeRepository(root, async repository => {
    const { branches, current } = await branchesOf(repository);
    if (!branches.includes(branch)) throw new VerdalError('git-branch-not-found');
    if (branch !== current) {
      await assertFilesAtHand(repository, branch);
      await checkOut(repository, [branch]);
    }
    return branchesOf(repository);
  });
}

/** Without a base the branch starts where the working copy is, and takes its open changes along. */
export function createBranch(
  root: string,
  branch: string,
  base: string | null,
): Promise<BranchList> {
  return changeRepository(root, async repository => {
    const { branches, current } = await branchesOf(repository);
    if (branches.includes(branch)) throw new VerdalError('git-branch-exists');
    if (base !== null && !branches.includes(base)) throw new VerdalError('git-branch-not-found');
    const fromHere = base === null || base === current;
    if (!fromHere) await assertFilesAtHand(repository, base);
    const start = fromHere ? [] : [BRANCHES + base];
    await checkOut(repository, ['--no-track', '-b', branch, ...start]);
    return branchesOf(repository);
  });
}

const PARTIAL = /^(?:extensions\.partialclone|remote\..+\.promisor)$/s;

/** Where git lacks a file of the branch, it would switch all the same and leave the file out. */
async function assertFilesAtHand(repository: GuardedRepository, branch: string): Promise<void> {
  assertFiltersKnown(repository);
  if (!repository.settings.some(([name]) => PARTIAL.test(name))) return;
  const changed = [`${BRANCHES}${branch}^{tree}`, '^HEAD^{tree}'];
  const objects = await repository.output(['rev-list', '--objects', '--missing=print', ...changed]);
  if (/^\?/m.test(objects)) throw new VerdalError('git-files-missing');
}

/** Refused as a whole where it would overwrite a change, or a file that git doesn't keep. */
async function checkOut(repository: GuardedRepository, args: readonly string[]): Promise<void> {
  // Git would forget that a merge is going on, and go on with a rebase on the wrong branch.
  await assertNothingUnfinished(repository, [...MERGING, ...REBASING]);
  const { code, stderr } = await repository.run([
    'checkout',
    '--quiet',
    '--no-overwrite-ignore',
    '--no-recurse-submodules',
    ...args,
    '--',
  ]);
  if (code === 0) return;
  const conflict = /would be overwritten|would lose untracked|resolve your current index/;
  throw writeFailure(stderr, conflict.test(stderr) ? 'git-checkout-conflict' : undefined);
}

async function branchesOf(repository: GuardedRepository): Promise<BranchList> {
  const [names, ref, head] = await Promise.all([
    repository.run(['for-each-ref', '--format=%(refname)', BRANCHES]),
    repository.run(['symbolic-ref', '--quiet', 'HEAD']),
    repository.run(['rev-parse', '--verify', '--quiet', 'HEAD']),
  ]);
  const current = ref.stdout.startsWith(BRANCHES)
    ? ref.stdout.trimEnd().slice(BRANCHES.length)
    : null;
  const listed = names.stdout
    .split('\n')
    .filter(Boolean)
    .map(name => name.slice(BRANCHES.length))
    .filter(name => name !== 'HEAD');
  // A branch without a commit is listed nowhere yet.
  const branches = new Set(current === null ? listed : [...listed, current]);
  return {
    root: repository.root,
    current,
    head: head.stdout.slice(0, 7) || null,
    branches: [...branches].sort((a, b) => a.localeCompare(b)),
  };
}
