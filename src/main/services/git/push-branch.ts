import { join } from 'node:path';
import type { PushResult } from '../../../domain/git/repository-changes.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { gitFailure } from './git-failure.ts';
import { destinationsOf, type PushTarget, pushTargetsOf } from './push-targets.ts';
import {
  type CheckedRepository,
  checkedRepository,
  openFor,
  runRemotely,
} from './remote-branch.ts';
import { runGit } from './run-git.ts';

/** How git's list for programs marks each branch that it was to push. */
const REF_LINE = /^[ +\-*=!]\t/;

/**
 * Pushes the current branch. `allow` is told where that could go, and fails when the user doesn't
 * want it: the push then goes to one of these addresses or nowhere.
 */
export async function pushBranch(
  root: string,
  allow: (targets: readonly PushTarget[]) => Promise<void>,
): Promise<PushResult> {
  const { description, remote: expected } = await checkedRepository(root, 'push');
  if (destinationsOf(description.settings, expected).length > 1) {
    throw new VerdalError('push-several-targets');
  }
  const targets = pushTargetsOf(description.settings);
  await allow(targets);
  // The repository may name another address by now.
  const checked = await checkedRepository(root, 'push');
  const { branch, remote, upstream } = checked;
  const url = targets.find(target => target.remote === remote)?.url;
  const present = destinationsOf(checked.description.settings, remote);
  if (url === undefined || present.length !== 1 || present[0] !== url) {
    throw new VerdalError('push-target-unconfirmed');
  }
  const target = upstream ?? `refs/heads/${branch}`;
  await using repository = await openFor(checked, url);
  const args = ['push', '--porcelain', '--no-recurse-submodules', '--no-signed', '--', remote];
  const result = await runRemotely(repository, [...args, `refs/heads/${branch}:${target}`]);
  if (result.code !== 0) throw gitFailure('push', result);
  if (upstream === null) await track(checked, target);
  const refs = result.stdout.split('\n').filter(line => REF_LINE.test(line));
  const upToDate = refs.length > 0 && refs.every(line => line.startsWith('='));
  return { branch, remote, upToDate };
}

/** Git itself would note it in the settings that it was given for this push alone. */
async function track(
  { description, branch, remote }: CheckedRepository,
  upstream: string,
): Promise<void> {
  const { commonDir } = description;
  const values = { remote, merge: upstream };
  for (const [name, value] of Object.entries(values)) {
    const args = ['config', '--file', join(commonDir, 'config'), `branch.${branch}.${name}`, value];
    await runGit(args, { cwd: commonDir });
  }
}
