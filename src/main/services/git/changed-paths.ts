/** Which files of a working copy differ from its last commit, as git lists them. */
import type { ChangeStatus } from '../../../domain/git/repository-changes.ts';
import type { GuardedRepository } from './guarded-repository.ts';

export interface ChangedPath {
  readonly path: string;
  readonly status: ChangeStatus;
  /** The recorded version's id; null for a new file. */
  readonly recorded: string | null;
  /** Whether the file became executable or no longer is, or turned into a link or back. */
  readonly modeChanged: boolean;
}

export interface WorkingCopyStatus {
  readonly branch: string | null;
  readonly ahead: number | null;
  readonly changed: readonly ChangedPath[];
}

const STATUS = [
  'status',
  '--porcelain=v2',
  '--branch',
  '-z',
  '--untracked-files=all',
  // Git would start in the submodule, and heed its configuration.
  '--ignore-submodules=all',
  '--no-renames',
];
const ABSENT = '000000';
const SUBMODULE = '160000';
const IN_NODE_MODULES = /(?:^|\/)node_modules\//;

/** Of the files at or below `scope`, and of all where it is empty. */
export async function workingCopyStatus(
  repository: GuardedRepository,
  scope: string,
): Promise<WorkingCopyStatus> {
  const output = await repository.output([...STATUS, '--', ...(scope === '' ? [] : [scope])]);
  const lines = output.split('\0').slice(0, -1);
  const found = new Map<string, ChangedPath>();
  for (const line of lines) {
    const changed = changedPath(line);
    if (!changed || IN_NODE_MODULES.test(changed.path)) continue;
    const known = found.get(changed.path);
    // Removed from the index but still there: listed once as deleted and once as untracked.
    found.set(changed.path, known?.recorded ? { ...known, status: 'modified' } : changed);
  }
  const branch = headerOf(lines, 'branch.head');
  const ahead = /^\+(\d+)/.exec(headerOf(lines, 'branch.ab') ?? '')?.[1];
  return {
    branch: branch === '(detached)' ? null : branch,
    ahead: ahead === undefined ? null : Number(ahead),
    changed: [...found.values()],
  };
}

function headerOf(lines: readonly string[], name: string): string | null {
  const start = `# ${name} `;
  return lines.find(line => line.startsWith(start))?.slice(start.length) ?? null;
}

function changedPath(line: string): ChangedPath | null {
  const kind = line.slice(0, 2);
  if (kind === '? ') return untracked(line.slice(2));
  if (kind === '1 ') {
    const [, , , head, index, work, id, , ...path] = line.split(' ');
    return tracked({ head, index, work, id, path });
  }
  if (kind === 'u ') {
    // The second of three versions is the one of this branch.
    const [, , , , head, , work, , id, , ...path] = line.split(' ');
    return tracked({ head, index: head, work, id, path });
  }
  return null;
}

function untracked(path: string): ChangedPath | null {
  // A folder is only named as such when it is a repository of its own.
  if (path.endsWith('/')) return null;
  return { path, status: 'untracked', recorded: null, modeChanged: false };
}

interface StatusFields {
  readonly head: string | undefined;
  readonly index: string | undefined;
  readonly work: string | undefined;
  readonly id?: string | undefined;
  readonly path: readonly string[];
}

function tracked({ head, index, work, id, path }: StatusFields): ChangedPath | null {
  if (head === SUBMODULE || index === SUBMODULE) return null;
  const common = { path: path.join(' '), recorded: head === ABSENT || !id ? null : id };
  if (head === ABSENT) {
    return work === ABSENT ? null : { ...common, status: 'added', modeChanged: false };
  }
  if (work === ABSENT) return { ...common, status: 'deleted', modeChanged: false };
  return { ...common, status: 'modified', modeChanged: head !== work };
}
