/** Commits the files that the user chose, and nothing else that is staged. */
import { userInfo } from 'node:os';
import type { CommitResult } from '../../../domain/git/repository-changes.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { GuardedRepository } from './guarded-repository.ts';
import {
  assertFiltersKnown,
  assertNothingUnfinished,
  changeRepository,
  MERGING,
  writeFailure,
} from './repository-writes.ts';
import { entryAt, workingPlace } from './working-file.ts';

const FILE_CHANGED = 'git-commit-file-changed';
const AUTHOR_DOMAIN = 'tarn-verdal.local';
/** The mode by which a list of entries takes a file away. */
const GONE = '0 ';

export function commitFiles(
  root: string,
  message: string,
  paths: readonly string[],
): Promise<CommitResult> {
  return changeRepository(root, async repository => {
    if (paths.length === 0) throw new VerdalError('commit-no-files');
    assertFiltersKnown(repository);
    await assertNothingUnfinished(repository, MERGING);
    const chosen = [...new Set(paths)];
    await stage(repository, chosen);
    const parent = await headCommit(repository);
    const tree = await selectedTree(repository, chosen, parent);
    const oid = await commit(repository, { message, tree, parent });
    return { oid, summary: `${paths.length} → ${oid.slice(0, 7)}` };
  });
}

/** Links are recorded as links, and what is gone as deleted. */
async function stage(repository: GuardedRepository, paths: readonly string[]): Promise<void> {
  const entries = await Promise.all(
    paths.map(async path => ({ path, entry: await entryAt(workingPlace(repository.root, path)) })),
  );
  // What is gone makes room: a folder may stand where a file was.
  const ordered = entries.toSorted((a, b) => Number(a.entry !== null) - Number(b.entry !== null));
  const args = ['update-index', '--add', '--remove', '-z', '--stdin'];
  const input = ordered.map(({ path }) => `${path}\0`).join('');
  const { code, stderr } = await repository.run(args, { input });
  if (code !== 0) throw writeFailure(stderr, FILE_CHANGED);
}

async function headCommit(repository: GuardedRepository): Promise<string | null> {
  const { stdout } = await repository.run(['rev-parse', '--verify', '--quiet', 'HEAD^{commit}']);
  return stdout.trim() || null;
}

/** The last commit's files with the chosen ones as they are staged now. */
async function selectedTree(
  repository: GuardedRepository,
  paths: readonly string[],
  parent: string | null,
): Promise<string> {
  const staged = await stagedEntries(repository);
  const noId = '0'.repeat(parent?.length ?? 40);
  const lines = paths.map(path => `${staged.get(path) ?? GONE + noId}\t${path}\0`);
  const goneFirst = lines.toSorted(
    (a, b) => Number(b.startsWith(GONE)) - Number(a.startsWith(GONE)),
  );
  const env = { GIT_INDEX_FILE: repository.spareIndex };
  await repository.output(['read-tree', parent ?? '--empty'], { env });
  const args = ['update-index', '--add', '-z', '--index-info'];
  const { code, stderr } = await repository.run(args, { env, input: goneFirst.join('') });
  if (code !== 0) throw writeFailure(stderr, FILE_CHANGED);
  // A partial clone lacks files that nobody has looked at; they stay as they were recorded.
  return (await repository.output(['write-tree', '--missing-ok'], { env })).trim();
}

/** The mode and id of every staged file. */
async function stagedEntries(repository: GuardedRepository): Promise<ReadonlyMap<string, string>> {
  const listed = await repository.output(['ls-files', '--stage', '-z']);
  const entries = listed.split('\0').slice(0, -1);
  return new Map(
    entries.map(entry => {
      const tab = entry.indexOf('\t');
      const [mode, id] = entry.slice(0, tab).split(' ');
      return [entry.slice(tab + 1), `${mode} ${id}`];
    }),
  );
}

interface NewCommit {
  readonly message: string;
  readonly tree: string;
  readonly parent: string | null;
}

async function commit(
  repository: GuardedRepository,
  { message, tree, parent }: NewCommit,
): Promise<string> {
  const args = ['commit-tree', tree, ...(parent ? ['-p', parent] : []), '-F', '-'];
  const oid = (await repository.output(args, { input: `${message}\n`, env: author() })).trim();
  const note = `commit: ${message.split('\n', 1).join('')}`;
  // Fails when somebody else has committed meanwhile.
  await repository.output(['update-ref', '-m', note, 'HEAD', oid, parent ?? ''], { env: author() });
  return oid;
}

function author(): Readonly<Record<string, string>> {
  const name = userInfo().username;
  const email = `${name.toLowerCase().replace(/[^a-z0-9._-]/g, 'u')}@${AUTHOR_DOMAIN}`;
  return {
    GIT_AUTHOR_NAME: name,
    GIT_AUTHOR_EMAIL: email,
    GIT_COMMITTER_NAME: name,
    GIT_COMMITTER_EMAIL: email,
  };
}
