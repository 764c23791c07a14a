import { spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { FileAccess } from './file-access.ts';
import { moveEntry, removeEntry, renameEntry } from './workspace-entries.ts';

/** Memory that is mounted as a volume of its own. */
const OTHER_VOLUME = '/dev/shm';
const hasOtherVolume =
  existsSync(OTHER_VOLUME) && statSync(OTHER_VOLUME).dev !== statSync(tmpdir()).dev;

test('a file and a folder get a new name, a new place and go', async () => {
  const { access, granted } = workspace({ 'notes/a.txt': 'a', 'b.txt': 'b', 'old/': '' });
  expect(await renameEntry(access, granted('b.txt'), 'c.txt')).toBe(granted('c.txt'));
  expect(await moveEntry(access, granted('notes'), granted('old'))).toBe(granted('old/notes'));
  expect(contentsOf(granted())).toEqual({ 'c.txt': 'b', 'old/notes/a.txt': 'a' });
  expect(await removeEntry(access, granted('old'))).toBe('deleted');
  expect(contentsOf(granted())).toEqual({ 'c.txt': 'b' });
});

test.each([
  ['a granted folder that lies in none', ''],
  ['a granted folder inside another', 'inner'],
  ['a folder that contains a granted one', 'holder'],
  ['the work root', '../profile/work'],
  ["a chat's work folder", '../profile/work/chat-1'],
  ['a repository', '.GIT'],
  ['what lies in a repository', '.GIT/config'],
  ['the root of the file system', '/'],
])('%s stays', async (_, target) => {
  const { access, granted } = workspace(
    { 'inner/a.txt': 'a', 'holder/granted/a.txt': 'a', '.GIT/config': 'c', 'free/': '' },
    ['inner', 'holder/granted'],
  );
  const path = target === '/' ? '/' : granted(target);
  for (const change of [
    () => renameEntry(access, path, 'other'),
    () => moveEntry(access, path, granted('free')),
    () => removeEntry(access, path),
  ]) {
    await expect(change()).rejects.toThrow('file-entry-protected');
  }
  expect(existsSync(path)).toBe(true);
});

test('nothing becomes a work folder or part of a repository', async () => {
  const { access, granted } = workspace({ 'a/x.txt': 'x', '.git/': '' });
  const refused = { message: 'file-entry-protected' };
  await expect(moveEntry(access, granted('a'), granted('../profile/work'))).rejects.toThrow(
    expect.objectContaining(refused),
  );
  await expect(moveEntry(access, granted('a'), granted('.git'))).rejects.toMatchObject(refused);
  await expect(renameEntry(access, granted('a'), '.Git')).rejects.toMatchObject(refused);
});

test('what a chat made in its work folder can be changed', async () => {
  const { access, granted } = workspace({});
  const result = granted('../profile/work/chat-1/result.txt');
  await expect(renameEntry(access, result, 'final.txt')).resolves.toMatch(/chat-1\/final\.txt$/);
});

test.each([
  ['a taken name', 'a.txt', 'b.txt', 'file-entry-exists'],
  ["an empty folder's name", 'folder', 'empty', 'file-entry-exists'],
  ['the name of a link that leads nowhere', 'a.txt', 'dangling', 'file-entry-exists'],
  ['the same name of another file in capitals', 'a.txt', 'A.txt', 'file-entry-exists'],
  ['a path in place of a name', 'a.txt', '../a.txt', 'file-entry-name-invalid'],
  ['a file that is missing', 'none.txt', 'c.txt', 'file-entry-missing'],
])('a rename is refused: %s', async (_, from, to, problem) => {
  const files = { 'a.txt': 'a', 'A.txt': 'A', 'b.txt': 'b', 'folder/x.txt': 'x', 'empty/': '' };
  const { access, granted } = workspace(files);
  symlinkSync('nowhere', granted('dangling'));
  const before = contentsOf(granted());
  await expect(renameEntry(access, granted(from), to)).rejects.toThrow(problem);
  expect(contentsOf(granted())).toEqual(before);
  expect(readdirSync(granted('empty'))).toEqual([]);
});

test('a folder moves neither into itself nor into a file', async () => {
  const { access, granted } = workspace({ 'a/b/x.txt': 'x', 'file.txt': 'f' });
  await expect(moveEntry(access, granted('a'), granted('a/b'))).rejects.toThrow('into-itself');
  await expect(moveEntry(access, granted('a'), granted('file.txt'))).rejects.toThrow('protected');
  expect(await moveEntry(access, granted('a'), granted())).toBe(granted('a'));
});

test('a link is changed as a link, wherever it leads', async () => {
  const { access, granted } = workspace({ 'folder/': '' });
  const outside = granted('../outside');
  mkdirSync(outside);
  writeFileSync(join(outside, 'kept.txt'), 'kept');
  symlinkSync(outside, granted('link'));
  await renameEntry(access, granted('link'), 'renamed');
  const moved = await moveEntry(access, granted('renamed'), granted('folder'));
  expect(readlinkSync(moved)).toBe(outside);
  await removeEntry(access, moved);
  expect(lstatSync(moved, { throwIfNoEntry: false })).toBeUndefined();
  expect(contentsOf(outside)).toEqual({ 'kept.txt': 'kept' });
});

test('where there is a trash nothing is deleted', async () => {
  const { access, granted } = workspace({ 'a.txt': 'a' });
  const trashed: string[] = [];
  const trash = async (path: string) => void trashed.push(realpathSync(path));
  expect(await removeEntry(access, granted('a.txt'), trash)).toBe('trash');
  expect(trashed).toEqual([granted('a.txt')]);
  expect(existsSync(granted('a.txt'))).toBe(true);
});

test('two programs that move to the same names never replace what the other moved', async () => {
  const names = Array.from({ length: 300 }, (_, index) => `${index}`);
  const files = names.flatMap(name => [
    [`one/${name}`, `one ${name}`],
    [`two/${name}`, `two ${name}`],
    [`one/folder ${name}/x`, `one ${name}`],
    [`two/folder ${name}/x`, `two ${name}`],
  ]);
  const { granted } = workspace({ 'target/': '', ...Object.fromEntries(files) });
  const begin = Date.now() + 1000;
  await Promise.all([moveAll(granted('one'), begin), moveAll(granted('two'), begin)]);
  const left = Object.values(contentsOf(granted()));
  expect(left.toSorted()).toEqual(files.map(([, text]) => text).toSorted());
  expect(readdirSync(granted('target'))).toHaveLength(600);

  /** Another process, which starts at the same moment. */
  async function moveAll(source: string, start: number): Promise<void> {
    const script = `
      import { readdirSync } from 'node:fs';
      import { holdFolder } from ${JSON.stringify(join(import.meta.dirname, 'held-folder.ts'))};
      import { placeEntry } from ${JSON.stringify(join(import.meta.dirname, 'place-entry.ts'))};
      while (Date.now() < ${start});
      await using source = await holdFolder(${JSON.stringify(source)});
      await using target = await holdFolder(${JSON.stringify(granted('target'))});
      for (const name of readdirSync(source.path)) {
        await placeEntry({ folder: source, name }, { folder: target, name })
          .catch(error => { if (error.message !== 'file-entry-exists') throw error; });
      }`;
    const child = spawn(process.execPath, ['--input-type=module', '--eval', script], {
      stdio: 'inherit',
    });
    expect(await once(child, 'close')).toEqual([0, null]);
  }
});

test.runIf(hasOtherVolume)('a folder moves to another volume as it is', async () => {
  const { access, granted, other } = twoVolumes({ 'a/run.sh': 'run', 'a/b/x.txt': 'x' });
  symlinkSync('../b', granted('a/link'));
  utimesSync(granted('a/b'), 1000, 1000);
  const moved = await moveEntry(access, granted('a'), other());
  expect(moved).toBe(other('a'));
  expect(contentsOf(other())).toEqual({ 'a/run.sh': 'run', 'a/b/x.txt': 'x' });
  expect(readlinkSync(other('a/link'))).toBe('../b');
  expect(statSync(other('a/b')).mtimeMs).toBe(1_000_000);
  expect(readdirSync(other())).toEqual(['a']);
  expect(readdirSync(granted())).toEqual([]);
});

test.runIf(hasOtherVolume)('a folder that is still written to stays on its volume', async () => {
  const files = Array.from({ length: 200 }, (_, index) => [`a/${index}.txt`, 'text'] as const);
  const { access, granted, other } = twoVolumes(Object.fromEntries(files));
  let lines = 0;
  const writer = setInterval(() => {
    writeFileSync(granted('a/0.txt'), `line ${++lines}\n`, { flag: 'a' });
  });
  await expect(
    moveEntry(access, granted('a'), other()).finally(() => clearInterval(writer)),
  ).rejects.toThrow('source changed while copying');
  expect(readFileSync(granted('a/0.txt'), 'utf8')).toContain(`line ${lines}\n`);
  expect(Object.keys(contentsOf(granted()))).toHaveLength(200);
  expect(readdirSync(other())).toEqual([]);
});

/** A folder that the user granted, beside a profile with the work folder of one chat. */
function workspace(files: Readonly<Record<string, string>>, grants: readonly string[] = []) {
  const folder = temporaryFolder();
  const granted = (path = '') => join(folder, 'granted', path).replace(/\/$/, '');
  write(join(folder, 'profile/work/chat-1/result.txt'), 'result');
  mkdirSync(granted());
  for (const [path, text] of Object.entries(files)) write(join(granted(), path), text);
  const roots = ['', ...grants].map(path => granted(path));
  const workRoot = join(folder, 'profile/work');
  return { access: new FileAccess({ grants: () => roots, workRoot }), granted, roots };
}

function twoVolumes(files: Readonly<Record<string, string>>) {
  const { roots, ...rest } = workspace(files);
  const folder = mkdtempSync(join(OTHER_VOLUME, 'tarn-verdal-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  roots.push(folder);
  return { ...rest, other: (path = '') => join(folder, path) };
}

/** A path that ends in "/" is an empty folder. */
function write(path: string, text: string): void {
  mkdirSync(path.endsWith('/') ? path : dirname(path), { recursive: true });
  if (!path.endsWith('/')) writeFileSync(path, text);
}

/** The texts of all files, by their paths. */
function contentsOf(folder: string): Record<string, string> {
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name));
  return Object.fromEntries(
    files.map(path => [path.slice(folder.length + 1), readFileSync(path, 'utf8')]),
  );
}
