import { execFileSync } from 'node:child_process';
import { hash, randomBytes } from 'node:crypto';
import {
  chmodSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { killInTheMidst } from '../../../../test/support/killed-process.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { RecordedFolder } from '../../../domain/git/folder-snapshots.ts';
import { closeGitWorker } from '../git-worker/git-worker.ts';
import { Snapshots, type SnapshotsOptions } from './snapshots.ts';

afterAll(closeGitWorker);

const MEGABYTES = 1024 * 1024;

test('an undo and a redo bring back every file, byte for byte, with its permissions', async () => {
  const { folder, take, snapshots } = recorded({
    'notes.txt': 'one',
    'run.sh': 'echo',
    'secret/key': 'k',
    'same.txt': 'aaaa',
    'gone/deep/file': '1',
    'was a file': '2',
    'Отчёт 📎.txt': 'ё',
  });
  chmodSync(join(folder, 'run.sh'), 0o755);
  chmodSync(join(folder, 'secret/key'), 0o600);
  mkdirSync(join(folder, 'empty'));
  symlinkSync('notes.txt', join(folder, 'link'));
  symlinkSync('run.sh', join(folder, 'replaced link'));
  writeFileSync(join(folder, 'photo'), randomBytes(MEGABYTES));
  const before = stateOf(folder);
  const snapshot = await take();

  write(folder, {
    'notes.txt': 'two',
    'new/deep/file': 'n',
    'empty/file': 'e',
    'was a file/now a folder': '3',
    gone: '4',
  });
  chmodSync(join(folder, 'run.sh'), 0o644);
  rmSync(join(folder, 'secret'), { recursive: true });
  // Keeps its size and its time.
  const { atime, mtime } = lstatSync(join(folder, 'same.txt'));
  writeFileSync(join(folder, 'same.txt'), 'bbbb');
  utimesSync(join(folder, 'same.txt'), atime, mtime);
  rmSync(join(folder, 'link'));
  rmSync(join(folder, 'photo'));
  rmSync(join(folder, 'replaced link'));
  write(folder, { 'replaced link': 'a file' });
  symlinkSync('/etc/hostname', join(folder, 'new link'));
  const after = stateOf(folder);

  const kinds = (await snapshots.changes('chat', snapshot)).map(({ kind, file }) => [file, kind]);
  expect(Object.fromEntries(kinds)).toEqual({
    'notes.txt': 'modified',
    'run.sh': 'modified',
    'same.txt': 'modified',
    'replaced link': 'modified',
    'secret/key': 'deleted',
    'gone/deep/file': 'deleted',
    'was a file': 'deleted',
    link: 'deleted',
    photo: 'deleted',
    gone: 'added',
    'new/deep/file': 'added',
    'empty/file': 'added',
    'new link': 'added',
    'was a file/now a folder': 'added',
  });
  const [wanted] = snapshot.folders as RecordedFolder[];
  const { changes, kept } = await snapshots.keepChanges('chat', wanted as RecordedFolder);
  const files = changes.map(({ file }) => file);
  const undo = { folder, files, wanted: wanted?.commit ?? '', kept: kept ?? '' };
  expect(await snapshots.restore('chat', [undo])).toEqual([]);
  expect(stateOf(folder)).toEqual(before);
  const redo = { ...undo, wanted: undo.kept, kept: undo.wanted };
  expect(await snapshots.restore('chat', [redo])).toEqual([]);
  expect(stateOf(folder)).toEqual(after);
});

test('a store is one that git accepts, and holds the files of nested repositories', async () => {
  const { folder, take, snapshots } = recorded({ 'a/b.txt': 'b', 'a.txt': 'a', 'a-b/ё': 'ё' });
  execFileSync('git', ['init', '-q', join(folder, 'nested')]);
  write(folder, { 'nested/file': 'n', 'node_modules/x/index.js': '' });
  mkdirSync(join(folder, 'empty'));
  await take();
  // Enough for objects of every size.
  write(folder, { large: 'x'.repeat(5000), larger: 'y'.repeat(3 * MEGABYTES) });
  writeFileSync(join(folder, 'photo'), randomBytes(MEGABYTES));
  const { folders } = await take();
  const git = (...args: string[]) =>
    execFileSync('git', ['--git-dir', snapshots.gitdir('chat', folder), ...args], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'pipe'],
    });
  git('fsck', '--strict', '--full');
  expect(git('rev-parse', 'main').trim()).toBe(folders[0]?.commit);
  const files = git('-c', 'core.quotePath=false', 'ls-tree', '-r', '--name-only', 'main');
  expect(files.trim().split('\n')).toEqual([
    'a-b/ё',
    'a.txt',
    'a/b.txt',
    'large',
    'larger',
    'nested/file',
    'photo',
  ]);
});

test.each([
  ['exactly as many files as fit', { files: 3 }, undefined],
  ['one file more', { files: 2 }, 'too-many-files'],
  ['more bytes than fit', { bytes: 5 }, 'too-many-files'],
])('a folder with %s', async (_, limits, reason) => {
  const { folder, take } = recorded({ a: '11', b: '22', c: '33' }, { limits });
  expect((await take()).folders).toEqual([
    reason ? { folder, commit: null, reason } : { folder, commit: expect.any(String) },
  ]);
});

test('a folder that is too large is recorded without what it keeps from git', async () => {
  const files = {
    '.gitignore': 'build/\n*.log',
    'build/1': '',
    'build/2': '',
    'x.log': '',
    a: 'a',
  };
  const { folder, take, snapshots } = recorded(files, { limits: { files: 3 } });
  const snapshot = await take();
  expect(snapshot.folders).toEqual([
    { folder, commit: expect.any(String), skipped: expect.arrayContaining(['build', 'x.log']) },
  ]);
  // What was not recorded is not known to be new.
  write(folder, { 'build/3': '', 'x.log': 'more', b: 'b' });
  const changes = await snapshots.changes('chat', snapshot);
  expect(changes.map(({ file }) => file)).toEqual(['b']);
});

test('only what a snapshot holds is replaced or removed', async () => {
  const { folder, take, snapshots, notes } = recorded(
    {
      ...{ grows: 'a', edited: 'a', linked: 'a', 'sub/file': 'a' },
      ...{ 'was large': 'x'.repeat(200), 'films/large': 'x'.repeat(200) },
    },
    { limits: { fileBytes: 100 } },
  );
  const snapshot = await take();
  rmSync(join(folder, 'films/large'));
  const change = { grows: 'x'.repeat(101), edited: 'agent', linked: 'agent', 'sub/file': 'agent' };
  write(folder, { ...change, 'was large': 'small', added: 'agent', 'new large': 'x'.repeat(200) });
  const [wanted] = snapshot.folders as RecordedFolder[];
  const { changes, kept } = await snapshots.keepChanges('chat', wanted as RecordedFolder);
  expect(changes.flatMap(({ unkept, file }) => (unkept ? file : [])).toSorted()).toEqual([
    'films/large',
    'grows',
    'new large',
  ]);

  // All this happens before the files are put back.
  const outside = temporaryFolder();
  write(outside, { file: 'agent' });
  write(folder, { edited: 'user', added: 'user' });
  rmSync(join(folder, 'linked'));
  symlinkSync(join(outside, 'file'), join(folder, 'linked'));
  rmSync(join(folder, 'sub'), { recursive: true });
  symlinkSync(outside, join(folder, 'sub'));
  const now = stateOf(folder);

  const files = changes.map(({ file }) => file);
  const move = { folder, files, wanted: wanted?.commit ?? '', kept: kept ?? '' };
  const left = await snapshots.restore('chat', [move]);
  expect(left.toSorted()).toEqual(
    ['added', 'edited', 'films/large', 'grows', 'linked', 'new large', 'sub/file'].map(file =>
      join(folder, file),
    ),
  );
  expect(stateOf(folder)).toEqual(now);
  expect(readFileSync(join(outside, 'file'), 'utf8')).toBe('agent');
  expect(notes).toEqual([]);
});

test('an undo that is killed at any moment loses nothing, and is finished by the next one', async () => {
  const names = Array.from({ length: 150 }, (_, number) => `${number % 7}/${number}`);
  const files = (word: string) => Object.fromEntries(names.map(name => [name, word + name]));
  const { folder, take, snapshots } = recorded(files('old '));
  const before = stateOf(folder);
  const [wanted] = (await take()).folders as RecordedFolder[];
  write(folder, files('new '));
  rmSync(join(folder, '3'), { recursive: true });
  write(folder, { 'added/file': 'added' });
  const after = stateOf(folder);
  const { changes, kept } = await snapshots.keepChanges('chat', wanted as RecordedFolder);
  const gitdir = snapshots.gitdir('chat', folder);
  const move = { gitdir, folder, files: changes.map(({ file }) => file) };
  const undo = { ...move, wanted: wanted?.commit ?? '', kept: kept ?? '' };
  const redo = { ...undo, wanted: undo.kept, kept: undo.wanted };
  const script = `
    import { snapshotRestore } from ${JSON.stringify(import.meta.resolve('./snapshot-store.ts'))};
    process.stdout.write('started');
    snapshotRestore([${JSON.stringify(undo)}], ${MEGABYTES});`;
  for (let delay = 0; delay <= 40; delay += 20) {
    await killInTheMidst(script, () => pause(delay));
    for (const [file, state] of Object.entries(stateOf(folder))) {
      if (!file.includes('.tarn-verdal-undo-'))
        expect([before[file], after[file]]).toContain(state);
    }
    expect(await snapshots.restore('chat', [undo])).toEqual([]);
    expect(stateOf(folder)).toEqual(before);
    expect(await snapshots.restore('chat', [redo])).toEqual([]);
    expect(stateOf(folder)).toEqual(after);
  }
});

function recorded(files: Record<string, string>, options: Partial<SnapshotsOptions> = {}) {
  const [folder, root] = [temporaryFolder(), temporaryFolder()];
  write(folder, files);
  const notes: string[] = [];
  const log = (note: string) => notes.push(note);
  const snapshots = new Snapshots({ root, ownFolders: [], log, ...options });
  return { folder, snapshots, notes, take: () => snapshots.take('chat', [folder]) };
}

function write(folder: string, files: Record<string, string>): void {
  for (const [file, content] of Object.entries(files)) {
    const path = join(folder, file);
    const parent = lstatSync(dirname(path), { throwIfNoEntry: false });
    if (parent?.isFile()) rmSync(dirname(path));
    mkdirSync(dirname(path), { recursive: true });
    if (lstatSync(path, { throwIfNoEntry: false })?.isDirectory())
      rmSync(path, { recursive: true });
    writeFileSync(path, content);
  }
}

/** Every file by its path: its permissions and a digest of its content. */
function stateOf(folder: string): Record<string, string> {
  const state: Record<string, string> = {};
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isDirectory()) {
      state[path.slice(folder.length + 1)] = 'folder';
      continue;
    }
    const content = entry.isSymbolicLink() ? readlinkSync(path) : readFileSync(path);
    const digest = hash('sha256', content);
    state[path.slice(folder.length + 1)] = `${lstatSync(path).mode.toString(8)} ${digest}`;
  }
  return state;
}
