/** Which repositories of a task each action is for. */
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import type { RepositoryChanges } from '../../../domain/git/repository-changes.ts';
import { isRemoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { withoutTrailing } from '../../../shared/plain-text.ts';
import { isReadOnly } from '../../files/workspace-paths.ts';
import type { RootChanges } from './changes-snapshot.ts';
import type { PaneRoot } from './pane-root.ts';

export interface KnownChanges {
  readonly root: PaneRoot;
  readonly changes: RepositoryChanges;
}

export interface GitActionSets {
  readonly changed: readonly KnownChanges[];
  readonly committable: readonly KnownChanges[];
  /** On a branch, and so with something to push to and to pull from. */
  readonly branch: readonly KnownChanges[];
  readonly push: readonly KnownChanges[];
  readonly pull: readonly KnownChanges[];
  /** Commits that wait to be pushed, as far as they are known. */
  readonly ahead: number;
}

export function gitActionSets(
  repos: readonly RootChanges[],
  platform: string,
  chats: readonly ChatRecord[],
): GitActionSets {
  const known = repos.filter(isKnown);
  const changed = known.filter(({ changes }) => changes.changes.length > 0);
  const own = (repo: KnownChanges) =>
    isOwnRepository(repo, platform) && !isReadOnly(repo.root.path, chats);
  const branch = known.filter(repo => repo.changes.branch !== null && own(repo));
  const push = branch.filter(({ changes }) => changes.ahead !== 0);
  return {
    changed,
    committable: changed.filter(own),
    branch,
    push,
    pull: branch.filter(({ root }) => !isRemoteWorkspacePath(root.path)),
    ahead: push.reduce((sum, { changes }) => sum + (changes.ahead ?? 0), 0),
  };
}

export function isKnown(repo: RootChanges): repo is RootChanges & KnownChanges {
  return repo.changes !== null;
}

/** A repository around the folder also holds what the user did not open: it is only looked at. */
function isOwnRepository({ root, changes }: KnownChanges, platform: string): boolean {
  if (isRemoteWorkspacePath(root.path)) return true;
  const plain = (path: string) => withoutTrailing(path.replaceAll('\\', '/'), /\//);
  const [one, other] = [plain(root.path), plain(changes.root)];
  return platform === 'linux' ? one === other : one.toLowerCase() === other.toLowerCase();
}
