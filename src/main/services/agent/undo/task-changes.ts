import { resolve } from 'node:path';
import type {
  FolderSnapshot,
  RecordedFolder,
  SnapshotChange,
} from '../../../../domain/git/folder-snapshots.ts';
import type { FileChange, FileDiff } from '../../../../domain/git/repository-changes.ts';
import {
  type TaskChanges,
  type TaskFolderChanges,
  unrecordedOf,
} from '../../../../domain/git/task-changes.ts';
import { countChange, diffOf } from '../../git/line-diff.ts';
import { workBytes } from '../../git/working-file.ts';
import { recordedFolders, type Snapshots } from '../../snapshots/snapshots.ts';

/** In each folder; the lines of further files are not counted. */
const COUNTED = 400;

export async function taskChanges(
  snapshots: Snapshots | undefined,
  chatId: string,
  baseline: FolderSnapshot | null,
): Promise<TaskChanges> {
  if (!snapshots || !baseline) return { recorded: false, folders: [], unrecorded: [] };
  const changes = await snapshots.changes(chatId, baseline);
  const folders: TaskFolderChanges[] = [];
  for (const { folder } of recordedFolders(baseline)) {
    const own = changes.filter(change => change.folder === folder);
    folders.push(await countedChanges(snapshots, chatId, baseline, folder, own));
  }
  const unrecorded = baseline.folders.filter(folder => folder.commit === null);
  return { recorded: true, folders, unrecorded: unrecorded.map(unrecordedOf) };
}

async function countedChanges(
  snapshots: Snapshots,
  chatId: string,
  baseline: FolderSnapshot,
  root: string,
  found: readonly SnapshotChange[],
): Promise<TaskFolderChanges> {
  const changes: FileChange[] = [];
  let truncated = found.length > COUNTED;
  for (const [place, { file, kind }] of found.entries()) {
    if (place >= COUNTED) {
      changes.push({ path: file, status: kind, additions: 0, deletions: 0, binary: false });
      continue;
    }
    const before = kind === 'added' ? null : await snapshots.before(chatId, baseline, root, file);
    const after = kind === 'deleted' ? null : await workBytes(root, file);
    const counted = countChange(file, kind, before, after);
    if (!counted) continue;
    const { incomplete, ...change } = counted;
    truncated ||= incomplete;
    changes.push(change);
  }
  return { root, branch: null, changes, truncated };
}

export async function taskDiff(
  snapshots: Snapshots | undefined,
  chatId: string,
  baseline: FolderSnapshot | null,
  { folder, file }: Pick<SnapshotChange, 'folder' | 'file'>,
): Promise<FileDiff> {
  const root = resolve(folder);
  const recorded: RecordedFolder | undefined =
    baseline === null ? undefined : recordedFolders(baseline).find(({ folder }) => folder === root);
  if (!snapshots || !baseline || !recorded) throw new Error('the folder has no recorded state');
  const before = await snapshots.before(chatId, baseline, root, file);
  const after = await workBytes(root, file);
  const status = before === null ? 'added' : after === null ? 'deleted' : 'modified';
  return diffOf(file, status, before, after);
}
