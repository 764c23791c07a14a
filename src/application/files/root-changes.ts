/** The files that one turn of the agent changed, over all folders of the task. */

interface FileChange {
  readonly path: string;
  readonly additions: number;
  readonly deletions: number;
}

interface RootChanges<Change extends FileChange> {
  readonly name: string;
  readonly folder: string;
  readonly changes: { readonly changes: readonly Change[]; readonly truncated: boolean };
}

/** Null when nothing changed. Only with several roots a file's label names its root. */
export function flattenRootChanges<Change extends FileChange>(
  roots: readonly RootChanges<Change>[],
) {
  const files = roots.flatMap(({ name, folder, changes }) =>
    changes.changes.map(change => ({
      ...change,
      folder,
      label: roots.length > 1 ? `${name}/${change.path}` : change.path,
    })),
  );
  if (files.length === 0) return null;
  return {
    files,
    additions: files.reduce((sum, { additions }) => sum + additions, 0),
    deletions: files.reduce((sum, { deletions }) => sum + deletions, 0),
    truncated: roots.some(({ changes }) => changes.truncated),
  };
}
