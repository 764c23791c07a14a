/** What the changes pane knows of the folders of a task, in one of its two ways to compare. */
import type { FileChange, RepositoryChanges } from '../../../domain/git/repository-changes.ts';
import type { Unrecorded } from '../../../domain/git/task-changes.ts';
import type { WorkspacePort } from '../../ports/app-ports.ts';
import { folderName } from '../../projects/derive-projects.ts';
import type { PaneRoot } from './pane-root.ts';

/** With the last commit of each repository, or with how the folders were before the task. */
export type ChangesMode = 'git' | 'task';

export interface RootChanges {
  readonly root: PaneRoot;
  /** Null where no repository is, and after a failure. */
  readonly changes: RepositoryChanges | null;
  readonly failed?: { readonly error: unknown };
}

export interface ReadChanges {
  readonly repos: readonly RootChanges[];
  /** Nothing could be read at all. */
  readonly error: unknown;
  /** Folders of which nobody knows how they were; null where that isn't the question. */
  readonly unrecorded: readonly Unrecorded[] | null;
}

export interface ChangesSnapshot extends ReadChanges {
  /** Grows with each reading. */
  readonly version: number;
}

export async function readGitChanges(
  workspace: Pick<WorkspacePort, 'changes'>,
  roots: readonly PaneRoot[],
): Promise<ReadChanges> {
  const repos = await Promise.all(
    roots.map(root =>
      workspace.changes(root.path).then(
        (changes): RootChanges => ({ root, changes }),
        (error: unknown): RootChanges => ({ root, changes: null, failed: { error } }),
      ),
    ),
  );
  return { repos, error: null, unrecorded: null };
}

/** A chat that the host doesn't know yet has changed nothing. */
export async function readTaskChanges(
  workspace: Pick<WorkspacePort, 'taskChanges'>,
  hostChatId: string | null,
  roots: readonly PaneRoot[],
): Promise<ReadChanges> {
  if (hostChatId === null) return { repos: [], error: null, unrecorded: null };
  try {
    const { recorded, folders, unrecorded } = await workspace.taskChanges(hostChatId);
    const repos = folders.map(changes => ({ root: rootAt(changes.root, roots), changes }));
    return { repos, error: null, unrecorded: recorded ? unrecorded : null };
  } catch (error) {
    return { repos: [], error, unrecorded: null };
  }
}

function rootAt(path: string, roots: readonly PaneRoot[]): PaneRoot {
  const known = roots.find(root => root.path === path);
  return known ?? { path, label: folderName(path), kind: 'folder' };
}

export function nextSnapshot(last: ChangesSnapshot | null, read: ReadChanges): ChangesSnapshot {
  return {
    ...read,
    repos: mergeRootChanges(last?.repos ?? [], read.repos),
    version: (last?.version ?? 0) + 1,
  };
}

/** A list in which nothing has changed stays the same object, so that its tree isn't built again. */
function mergeRootChanges(
  previous: readonly RootChanges[],
  next: readonly RootChanges[],
): readonly RootChanges[] {
  return next.map(repo => {
    const before = previous.find(({ root }) => root.path === repo.root.path)?.changes?.changes;
    if (!repo.changes || !before || !isSameList(before, repo.changes.changes)) return repo;
    return { ...repo, changes: { ...repo.changes, changes: before } };
  });
}

function isSameList(one: readonly FileChange[], other: readonly FileChange[]): boolean {
  return (
    one.length === other.length &&
    one.every((change, index) => {
      const same = other[index];
      return (
        change.path === same?.path &&
        change.status === same.status &&
        change.additions === same.additions &&
        change.deletions === same.deletions &&
        change.binary === same.binary
      );
    })
  );
}
