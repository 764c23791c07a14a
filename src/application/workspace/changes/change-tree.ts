/** Changed files as the tree of folders in which they lie. */
import type { FileChange } from '../../../domain/git/repository-changes.ts';

export type ChangeTreeNode = ChangedFolder | ChangedFile;

export interface ChangedFolder {
  readonly kind: 'dir';
  /** Of several names where each folder holds only the next one. */
  readonly name: string;
  readonly path: string;
  readonly additions: number;
  readonly deletions: number;
  readonly files: number;
  readonly children: readonly ChangeTreeNode[];
}

export interface ChangedFile {
  readonly kind: 'file';
  readonly name: string;
  readonly change: FileChange;
}

interface Level {
  readonly folders: Map<string, Level>;
  readonly files: ChangedFile[];
}

/** Folders first, each kind by its names. */
export function buildChangeTree(changes: readonly FileChange[]): readonly ChangeTreeNode[] {
  const top = newLevel();
  for (const change of changes) {
    const names = change.path.split('/');
    const name = names.pop() ?? '';
    let level = top;
    for (const folder of names) {
      const next = level.folders.get(folder) ?? newLevel();
      level.folders.set(folder, next);
      level = next;
    }
    level.files.push({ kind: 'file', name, change });
  }
  return nodesOf(top, '');
}

function newLevel(): Level {
  return { folders: new Map(), files: [] };
}

function nodesOf({ folders, files }: Level, path: string): readonly ChangeTreeNode[] {
  return [
    ...[...folders]
      .sort(([one], [other]) => one.localeCompare(other))
      .map(([name, level]) => folderNode(name, path + name, level)),
    ...files.sort((one, other) => one.change.path.localeCompare(other.change.path)),
  ];
}

function folderNode(name: string, path: string, level: Level): ChangedFolder {
  const [only, ...others] = level.folders;
  if (only && others.length === 0 && level.files.length === 0) {
    const [next, below] = only;
    return folderNode(`${name}/${next}`, `${path}/${next}`, below);
  }
  const children = nodesOf(level, `${path}/`);
  const sum = (count: (node: ChangeTreeNode) => number) =>
    children.reduce((total, node) => total + count(node), 0);
  return {
    kind: 'dir',
    name,
    path,
    additions: sum(node => countsOf(node).additions),
    deletions: sum(node => countsOf(node).deletions),
    files: sum(node => (node.kind === 'dir' ? node.files : 1)),
    children,
  };
}

function countsOf(node: ChangeTreeNode): Pick<FileChange, 'additions' | 'deletions'> {
  return node.kind === 'dir' ? node : node.change;
}
