/** Where a repository keeps its parts and what its configuration says, as git itself answers. */
import { stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { parseSettings, type RepositorySetting } from './repository-settings.ts';
import { type GitRunResult, runGit } from './run-git.ts';

const TIMEOUT_MS = 15_000;
const WORKTREE_SETTINGS = 'extensions.worktreeconfig';

export interface RepositoryDescription {
  readonly root: string;
  /** Holds what is this working copy's own, such as its index. */
  readonly gitDir: string;
  /** Holds what all linked working copies share. */
  readonly commonDir: string;
  readonly settings: readonly RepositorySetting[];
}

interface Remembered {
  readonly mark: string;
  readonly description: RepositoryDescription;
}

/** Asking git takes as long as many a command itself. */
const remembered = new Map<string, Remembered>();

export async function describeRepository(root: string): Promise<RepositoryDescription> {
  const mark = await markOf(root);
  const known = remembered.get(root);
  if (known && known.mark === mark) return known.description;
  remembered.delete(root);
  const [place, settings] = await Promise.all([locate(root), readSettings(root)]);
  const description = { root, ...place, settings };
  if (mark !== null && !settings.some(isFromElsewhere)) remembered.set(root, { mark, description });
  return description;
}

/** Changes whenever the configuration or an owner does; null where that lies in another place. */
async function markOf(root: string): Promise<string | null> {
  const places = [root, join(root, '.git'), join(root, '.git', 'config')];
  try {
    const [folder, git, config] = await Promise.all(places.map(at => stat(at, { bigint: true })));
    if (!folder || !git || !config) return null;
    const { dev, ino, size, mtimeNs, ctimeNs, uid } = config;
    return [folder.uid, git.uid, git.ino, dev, ino, size, mtimeNs, ctimeNs, uid].join(' ');
  } catch {
    return null;
  }
}

function isFromElsewhere([name]: RepositorySetting): boolean {
  return name === WORKTREE_SETTINGS || /^include(?:if)?\./.test(name);
}

/** Git refuses what belongs to another user. */
async function locate(root: string): Promise<Omit<RepositoryDescription, 'root' | 'settings'>> {
  const args = ['rev-parse', '--absolute-git-dir', '--git-common-dir'];
  const { code, stdout, stderr } = await ask(root, args);
  if (/dubious ownership|unsafe repository/.test(stderr)) {
    throw new VerdalError('git-dubious-ownership');
  }
  const [gitDir, commonDir] = stdout.split('\n');
  if (code !== 0 || !gitDir || !commonDir) {
    throw new VerdalError('git-config-unreadable', undefined, { cause: new Error(stderr.trim()) });
  }
  return { gitDir, commonDir: resolve(root, commonDir) };
}

/** Included files too: git would follow them. */
async function readSettings(root: string): Promise<readonly RepositorySetting[]> {
  const list = ['config', '--includes', '--null', '--list'];
  const shared = parseSettings((await ask(root, [...list, '--local'])).stdout);
  if (!shared.some(([name]) => name === WORKTREE_SETTINGS)) return shared;
  const own = parseSettings((await ask(root, [...list, '--worktree'])).stdout);
  return [...shared, ...own];
}

/** These commands read the repository's configuration, and run nothing that it names. */
function ask(root: string, args: readonly string[]): Promise<GitRunResult> {
  return runGit(['--no-pager', ...args], {
    cwd: root,
    timeoutMs: TIMEOUT_MS,
    // A folder that only looks like a repository must not stand for one around it.
    env: { GIT_CEILING_DIRECTORIES: dirname(root) },
  });
}
