/** Changed files in their folders, as a list of changes shows them. */

interface Change {
  readonly path: string;
  readonly additions: number;
  readonly deletions: number;
}

export interface ChangedFolder<Item extends Change> {
  readonly kind: 'dir';
  /** With "/" between the names of folders that hold nothing but the next one. */
  readonly name: string;
  readonly path: string;
  readonly additions: number;
  readonly deletions: number;
  /** How many files changed in it. */
  readonly files: number;
  readonly children: readonly ChangeTreeNode<Item>[];
}

export interface ChangedFile<Item extends Change> {
  readonly kind: 'file';
  readonly name: string;
  readonly change: Item;
}

export type ChangeTreeNode<Item extends Change> = ChangedFolder<Item> | ChangedFile<Item>;

export function buildChangeTree<Item extends Change>(
  changes: readonly Item[],
): readonly ChangeTreeNode<Item>[] {
  return levelOf(changes, '');
}

/** `folder` is the part of the paths that all of them share, with the "/" behind it. */
function levelOf<Item extends Change>(
  changes: readonly Item[],
  folder: string,
): readonly ChangeTreeNode<Item>[] {
  const folders = new Map<string, Item[]>();
  const files: Item[] = [];
  for (const change of changes) {
    const end = change.path.indexOf('/', folder.length);
    if (end < 0) {
      files.push(change);
      continue;
    }
    const name = change.path.slice(folder.length, end);
    const inside = folders.get(name);
    if (inside) inside.push(change);
    else folders.set(name, [change]);
  }
  return [
    ...[...folders]
      .toSorted(([a], [b]) => a.localeCompare(b))
      .map(([name, inside]) => folderOf(name, `${folder}${name}`, inside)),
    ...files
      .toSorted((a, b) => a.path.localeCompare(b.path))
      .map(change => ({
        kind: 'file' as const,
        name: change.path.slice(folder.length),
        change,
      })),
  ];
}

function folderOf<Item extends Change>(
  name: string,
  path: string,
  changes: readonly Item[],
): ChangedFolder<Item> {
  const children = levelOf(changes, `${path}/`);
  const [only] = children;
  if (children.length === 1 && only?.kind === 'dir') {
    return { ...only, name: `${name}/${only.name}` };
  }
  return {
    kind: 'dir',
    name,
    path,
    additions: changes.reduce((sum, { additions }) => sum + additions, 0),
    deletions: changes.reduce((sum, { deletions }) => sum + deletions, 0),
    files: changes.length,
    children,
  };
}
