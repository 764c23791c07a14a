/** What the user sees of the changes in a working copy. */
import { readlink } from 'node:fs/promises';
import { relative, sep } from 'node:path';
import type { FileDiff, RepositoryChanges } from '../../../domain/git/repository-changes.ts';
import { type ChangedPath, workingCopyStatus } from './changed-paths.ts';
import { GuardedRepository } from './guarded-repository.ts';
import { type CountedChange, countChange, diffOf } from './line-diff.ts';
import { RecordedFiles } from './recorded-files.ts';
import { repoRoot } from './repository-root.ts';
import { entryAt, type FileVersion, workBytes, workingPlace } from './working-file.ts';

const MAX_COUNTED = 400;
const COUNT_BUDGET_MS = 1500;
const READ_AT_ONCE = 16;

/** Those at or below the folder; null when that lies in no repository. */
export async function repoChanges(dir: string): Promise<RepositoryChanges | null> {
  const root = await repoRoot(dir);
  if (root === null) return null;
  await using repository = await GuardedRepository.at(root);
  const scope = relative(root, dir).split(sep).join('/');
  const listing = workingCopyStatus(repository, scope);
  using recorded = new RecordedFiles(repository);
  const { changed, ...status } = await listing;
  const blobs = await recorded.read(recordedIds(changed.slice(0, MAX_COUNTED)));
  return { root, ...status, ...(await counted(root, changed, blobs)) };
}

export async function fileDiff(root: string, filepath: string): Promise<FileDiff> {
  await using repository = await GuardedRepository.at(root);
  const { changed } = await workingCopyStatus(repository, filepath);
  const change = changed.find(({ path }) => path === filepath);
  if (!change) return diffOf(filepath, 'modified', null, null);
  using recorded = new RecordedFiles(repository);
  const blobs = await recorded.read(recordedIds([change]));
  const [before, after] = await versionsOf(root, change, blobs);
  return diffOf(filepath, change.status, before, after);
}

async function counted(
  root: string,
  changed: readonly ChangedPath[],
  blobs: ReadonlyMap<string, FileVersion>,
): Promise<Pick<RepositoryChanges, 'changes' | 'truncated'>> {
  const deadline = performance.now() + COUNT_BUDGET_MS;
  const counts: (CountedChange | null)[] = [];
  for (let next = 0; next < Math.min(changed.length, MAX_COUNTED); next += READ_AT_ONCE) {
    const group = changed.slice(next, Math.min(next + READ_AT_ONCE, MAX_COUNTED));
    counts.push(...(await Promise.all(group.map(countOf))));
  }
  counts.push(...changed.slice(MAX_COUNTED).map(uncounted));
  const present = counts.filter(count => count !== null);
  return {
    changes: present.map(({ incomplete: _, ...change }) => change),
    truncated: present.some(({ incomplete }) => incomplete),
  };

  async function countOf(change: ChangedPath): Promise<CountedChange | null> {
    const versions = performance.now() < deadline ? await versionsOf(root, change, blobs) : null;
    // Others were counted while this one was read.
    if (!versions || performance.now() > deadline) return uncounted(change);
    const count = countChange(change.path, change.status, ...versions);
    return !count && change.modeChanged ? { ...uncounted(change), incomplete: false } : count;
  }
}

function uncounted({ path, status }: ChangedPath): CountedChange {
  return { path, status, additions: 0, deletions: 0, binary: false, incomplete: true };
}

function recordedIds(changed: readonly ChangedPath[]): readonly string[] {
  return [...new Set(changed.flatMap(({ recorded }) => recorded ?? []))];
}

async function versionsOf(
  root: string,
  { path, status, recorded }: ChangedPath,
  blobs: ReadonlyMap<string, FileVersion>,
): Promise<[before: FileVersion, after: FileVersion]> {
  const before = recorded === null ? null : (blobs.get(recorded) ?? null);
  return [before, status === 'deleted' ? null : await presentVersion(root, path)];
}

/** Git records a link as the path to which it leads. */
async function presentVersion(root: string, path: string): Promise<FileVersion> {
  const place = workingPlace(root, path);
  const entry = await entryAt(place);
  return entry?.isSymbolicLink() ? readlink(place, 'buffer') : workBytes(root, path);
}
