/**
 * The repositories that the user sees beside a chat. Nothing here reaches files outside the folder
 * that the user opened, and a push only goes where the user has seen it go.
 */
import { lstat, realpath } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import type { BranchList } from '../../../domain/git/repository-changes.ts';
import { isInside } from '../../services/files/paths.ts';
import type { PushTarget } from '../../services/git/push-targets.ts';
import { repoRoot } from '../../services/git/repository-root.ts';
import { gitOperations } from '../../services/git-worker/git-worker.ts';
import { log } from '../../services/log/log.ts';
import { readProfileSetting, saveProfileSetting } from '../../services/store/profile-settings.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail, hostPath, isRecord } from '../validators/ipc-validate.ts';
import { byPath } from './file-routes.ts';

type GitServices = Pick<PortContext, 'access' | 'platform' | 'settings' | 'store' | 'servers'>;

const OUTSIDE = 'file is outside the granted folder';
const PUSH_TARGETS = 'pushTargets';

export function gitMethods({
  access,
  platform,
  settings,
  store,
  servers,
}: GitServices): PortHandlers<'git'> {
  const repository = async () => (await servers.load()).remoteRepository;
  return {
    'git.changes': byPath(
      async path => {
        const folder = await resolve(path);
        const root = await repoRoot(folder);
        // The user's own work around a chat's work folder is no work of the chat.
        if (root !== folder && (await access.inWorkRoot(folder))) return null;
        const found = await gitOperations().operations.changes(folder);
        // Named as the user named it, who may have come by a link: else it would seem another folder.
        return found && root === folder ? { ...found, root: path } : found;
      },
      async path => (await repository()).changes(path),
    ),

    'git.diff': byPath(
      async (path, file: string) => {
        const folder = await resolve(path);
        const root = (await repoRoot(folder)) ?? fail(OUTSIDE);
        const scope = relative(root, folder).split(sep).join('/');
        if (scope !== '' && !file.startsWith(`${scope}/`)) return fail(OUTSIDE);
        const real = await realpath(join(root, file)).catch(() => null);
        if (real !== null && !isInside(real, folder)) return fail(OUTSIDE);
        return gitOperations().operations.diff(root, file);
      },
      async (path, file) => (await repository()).diff(path, file),
    ),

    'git.commit': byPath(
      async (path, message: string, files: readonly string[]) => {
        const root = await ownRepository(path);
        await Promise.all(files.map(file => assertWithin(root, file)));
        const result = await gitOperations().operations.commit(root, message, files);
        log(`commit: ${result.summary} in ${root}`);
        return result;
      },
      async (path, message, files) => (await repository()).commit(path, files, message),
    ),

    'git.branches': byPath(
      async path => {
        const folder = await resolve(path);
        if ((await repoRoot(folder)) !== folder) return null;
        return gitOperations().operations.branches(folder);
      },
      async path => (await repository()).branches(path),
    ),

    'git.checkout': byPath(
      async (path, branch: string) => {
        const root = await ownRepository(path);
        return logged('checkout', await gitOperations().operations.checkout(root, branch));
      },
      async (path, branch) => (await repository()).checkout(path, branch),
    ),

    'git.createBranch': byPath(
      async (path, name: string, base: string | null) => {
        const root = await ownRepository(path);
        return logged('branch', await gitOperations().operations.createBranch(root, name, base));
      },
      async (path, name, base) => (await repository()).createBranch(path, name, base),
    ),

    'git.push': byPath(
      async path => {
        const root = await ownRepository(path);
        const { pushBranch } = await import('../../services/git/push-branch.ts');
        const result = await pushBranch(root, targets => confirm(root, targets));
        const note = result.upToDate ? ' (up to date)' : '';
        log(`push: ${result.branch} → ${result.remote}${note} in ${root}`);
        return result;
      },
      async path => (await repository()).push(path),
    ),

    'git.pull': byPath(
      async path => {
        const root = await ownRepository(path);
        const { pullBranch } = await import('../../services/git/pull-branch.ts');
        const result = await pullBranch(root);
        const note = result.upToDate ? 'up to date' : `${result.commits ?? '?'} commits`;
        log(`pull: ${result.remote} → ${result.branch} (${note}) in ${root}`);
        return result;
      },
      async () => {
        throw new Error('remote-pull-unsupported');
      },
    ),
  };

  /** Where a folder of this computer really lies; refused outside the folders open to the user. */
  function resolve(path: string): Promise<string> {
    return access.resolve(hostPath(path));
  }

  /** A repository around the folder also holds what the user did not open. */
  async function ownRepository(path: string): Promise<string> {
    const folder = await resolve(path);
    if ((await repoRoot(folder)) !== folder) fail('folder is not a repository of its own');
    return folder;
  }

  /** Asks once for each address; a repository may name another one any time. */
  async function confirm(root: string, targets: readonly PushTarget[]): Promise<void> {
    const { markOf, pushTargetConsent } = await import('../../services/git/push-targets.ts');
    const known = rememberedTargets();
    const unseen = targets.filter(({ remote, url }) => known[`${root}|${remote}`] !== markOf(url));
    if (unseen.length === 0) return;
    const answer = await platform.messageBox(pushTargetConsent(settings.language(), root, unseen));
    if (answer !== 0) throw new Error('push-declined');
    const allowed = unseen.map(({ remote, url }) => [`${root}|${remote}`, markOf(url)]);
    // Another push may have been allowed while this one was asked about.
    const all = { ...rememberedTargets(), ...Object.fromEntries(allowed) };
    saveProfileSetting(store, PUSH_TARGETS, all);
  }

  function rememberedTargets(): Readonly<Record<string, unknown>> {
    const targets = readProfileSetting(store, PUSH_TARGETS, {});
    return isRecord(targets) ? targets : {};
  }
}

/** A link is committed as such: where it leads doesn't matter, only where it stands. */
async function assertWithin(root: string, file: string): Promise<void> {
  const place = join(root, file);
  if (!(await lstat(place).catch(() => null))) return;
  if (!isInside(await realpath(dirname(place)), root)) fail(OUTSIDE);
}

function logged(action: string, branches: BranchList): BranchList {
  log(`${action}: ${branches.current ?? 'HEAD'} in ${branches.root}`);
  return branches;
}
