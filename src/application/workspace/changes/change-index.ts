/** Which files and folders of the tree hold changes that git knows of. */
import type { ChangeStatus, RepositoryChanges } from '../../../domain/git/repository-changes.ts';
import { isRemoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { withoutTrailing } from '../../../shared/plain-text.ts';
import { pathKeyFor } from '../../files/workspace-paths.ts';

export interface ChangeIndex {
  /** By the keys of their paths, which `changeKey` makes. */
  readonly files: ReadonlyMap<string, ChangeStatus>;
  readonly dirs: ReadonlySet<string>;
}

export const EMPTY_CHANGE_INDEX: ChangeIndex = { files: new Map(), dirs: new Set() };

export const GIT_STATUS_LETTER: Readonly<Record<ChangeStatus, string>> = {
  added: 'A',
  untracked: 'U',
  modified: 'M',
  deleted: 'D',
};

type Changes = Pick<RepositoryChanges, 'root'> & {
  readonly changes: readonly Pick<RepositoryChanges['changes'][number], 'path' | 'status'>[];
};

/** As the system on which the files are compares paths. */
export function changeKey(path: string, platform: string): string {
  return pathKeyFor(platform)(withoutTrailing(path.replaceAll('\\', '/'), /\//));
}

/** Null stands for a folder whose changes can't be told. */
export function buildChangeIndex(
  answers: readonly (Changes | null)[],
  platform: string,
): ChangeIndex {
  const files = new Map<string, ChangeStatus>();
  const dirs = new Set<string>();
  for (const answer of answers) {
    if (!answer) continue;
    const root = changeKey(answer.root, platform);
    const encode = isRemoteWorkspacePath(answer.root) ? encodeURIComponent : pathKeyFor(platform);
    for (const { path, status } of answer.changes) {
      const names = path.split('/').filter(Boolean).map(encode);
      if (names.length === 0) continue;
      files.set([root, ...names].join('/'), status);
      for (let depth = 1; depth < names.length; depth += 1) {
        dirs.add([root, ...names.slice(0, depth)].join('/'));
      }
    }
  }
  return { files, dirs };
}
