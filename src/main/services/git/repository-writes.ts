/** What every change to a repository keeps to. */
import { join } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { pathCaseKey } from '../files/paths.ts';
import { GuardedRepository } from './guarded-repository.ts';
import { entryAt } from './working-file.ts';

const mutations = new SerialQueue();

/** One change of a repository after another; git itself keeps those of others apart. */
export function changeRepository<Result>(
  root: string,
  change: (repository: GuardedRepository) => Promise<Result>,
): Promise<Result> {
  return mutations.run(pathCaseKey(root), async () => {
    await using repository = await GuardedRepository.at(root);
    return await change(repository);
  });
}

const FILTER = /^filter\..+\.(?:clean|smudge|process)$/s;

/**
 * A filter turns files into what is recorded and back, such as into their encrypted form. One that
 * only the repository defines is never run: files would be recorded in the clear.
 */
export function assertFiltersKnown({ settings }: GuardedRepository): void {
  const filter = settings.find(([name]) => FILTER.test(name));
  if (filter) throw new VerdalError('git-config-refused', `git-config-refused: ${filter[0]}`);
}

/** Git keeps there what the commit that ends such work has to continue. */
export const MERGING: readonly string[] = ['MERGE_HEAD', 'CHERRY_PICK_HEAD', 'REVERT_HEAD'];
export const REBASING: readonly string[] = ['rebase-merge', 'rebase-apply'];

export async function assertNothingUnfinished(
  { gitDir }: GuardedRepository,
  works: readonly string[],
): Promise<void> {
  for (const name of works) {
    if (await entryAt(join(gitDir, name))) throw new VerdalError('git-merge-unfinished');
  }
}

/** A full or protected disk, or a filter that fails: git's own words tell more than any code. */
const NOT_WRITTEN = /failed to insert into database|filter .* failed/;

/** Why git refused a change. The code counts unless something else kept git from writing. */
export function writeFailure(stderr: string, code?: string): Error {
  const reason = new Error(stderr.trim());
  const known = /\.lock': File exists/.test(stderr) ? 'git-locked' : code;
  if (known === undefined || NOT_WRITTEN.test(stderr)) return reason;
  return new VerdalError(known, undefined, { cause: reason });
}
