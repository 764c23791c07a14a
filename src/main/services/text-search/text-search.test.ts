import { mkdirSync, readFileSync, realpathSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { WorkspaceTextQuery } from '../../../domain/ports/contracts/files.ts';
import { closeGitWorker, gitOperations } from '../git-worker/git-worker.ts';
import { searchInFiles } from './search-in-files.ts';

afterAll(closeGitWorker);

const query = (text: string, fields: Partial<WorkspaceTextQuery> = {}): WorkspaceTextQuery => ({
  text,
  caseSensitive: false,
  regexp: false,
  wholeWord: false,
  include: '',
  exclude: '',
  ...fields,
});
const byPattern = { regexp: true };

/** Of such files. */
function folderOf(files: Readonly<Record<string, string | Buffer>>) {
  const root = realpathSync(temporaryFolder());
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(join(root, name, '..'), { recursive: true });
    writeFileSync(join(root, name), content);
  }
  const names = Object.keys(files).map(name => join(root, name));
  return {
    root,
    search: (wanted: WorkspaceTextQuery) => searchInFiles(root, wanted, [root]),
    replace: (wanted: WorkspaceTextQuery, replacement: string, paths = names) =>
      gitOperations().operations.replaceText(paths, wanted, replacement, [root]),
    read: (name: string) => readFileSync(join(root, name), 'utf8'),
  };
}

test.each([
  ['behind Latin letters', 'x'],
  ['behind letters of two bytes', 'ж'],
])('a long line is cut around its first match: %s', async (_, letter) => {
  const line = `${letter.repeat(250)}key${letter.repeat(347)}`;
  const { search } = folderOf({ 'a.txt': `\r\n${line}\r\n` });
  const { files } = await search(query('KEY'));
  const text = `…${line.slice(210, 450)}…`;
  expect(files[0]?.matches).toEqual([{ line: 2, text, ranges: [[41, 44]] }]);
  expect(text).toHaveLength(242);
});

test('only files that were asked for are searched, never those of git, and many matches end it', async () => {
  const { root, search } = folderOf({
    '.git/config': 'word',
    'src/a.ts': 'Words and word',
    'src/b.md': 'word',
    'dist/c.ts': 'word',
    '-x': 'слово сло',
    'many.txt': 'many\n'.repeat(3000),
  });
  const found = async (wanted: WorkspaceTextQuery) =>
    (await search(wanted)).files.map(({ path }) => path.slice(root.length + 1)).sort();
  expect(await found(query('word', { include: '*' }))).toEqual([
    'dist/c.ts',
    'src/a.ts',
    'src/b.md',
  ]);
  expect(await found(query('word', { include: '*.ts', exclude: 'dist' }))).toEqual(['src/a.ts']);
  expect(await found(query('сло', { wholeWord: true }))).toEqual(['-x']);
  expect(await search(query('many'))).toMatchObject({ truncated: true });
  expect(await search(query(''))).toEqual({ files: [], truncated: false });
  await expect(search(query('(', byPattern))).rejects.toThrow('search-invalid-pattern');
});

test.each([
  ['blanks never join lines', 'a \r\n\n b\n', query('\\s+', byPattern), '_', 'a_\r\n\n_b\n', 2],
  ['empty matches are none', 'bab', query('a*', byPattern), '-', 'b-b', 1],
  ['the end of a Windows line', 'a\r\na b\r\n', query('a$', byPattern), 'c', 'c\r\na b\r\n', 1],
  ['a text is meant as it is', 'a.b axb', query('a.b'), '$&$1', '$&$1 axb', 1],
  [
    'groups come back',
    'Ada Lovelace',
    query('(?<first>\\w+) (\\w+)', byPattern),
    '$2, $<first> $11 $3 $$ $&',
    'Lovelace, Ada Ada1 $3 $ Ada Lovelace',
    1,
  ],
])('replacing changes what the search shows: %s', async (_, text, wanted, put, result, count) => {
  const { search, replace, read } = folderOf({ 'a.txt': text });
  const { files } = await search(wanted);
  expect(files.flatMap(({ matches }) => matches.flatMap(({ ranges }) => ranges))).toHaveLength(
    count,
  );
  expect(await replace(wanted, put)).toEqual({ files: 1, replacements: count, failed: [] });
  expect(read('a.txt')).toBe(result);
});

test('a file that fails stays as it was and is named, and the others go on', async () => {
  const outside = join(temporaryFolder(), 'x.txt');
  writeFileSync(outside, 'old');
  const { root, replace, read } = folderOf({
    'a.txt': 'old old',
    binary: 'old\0',
    'latin.txt': Buffer.from('old \xe4', 'latin1'),
    'same.txt': 'new',
    'z.txt': 'old',
  });
  const paths = ['a.txt', 'a.txt', 'binary', 'latin.txt', 'gone', 'same.txt', 'z.txt'];
  const files = [outside, ...paths.map(name => join(root, name))];
  expect(await replace(query('old'), 'new', files)).toEqual({
    files: 2,
    replacements: 3,
    failed: [outside, ...['binary', 'latin.txt', 'gone'].map(name => join(root, name))],
  });
  expect([read('a.txt'), read('z.txt'), readFileSync(outside, 'utf8')]).toEqual([
    'new new',
    'new',
    'old',
  ]);
  await expect(replace(query('[', byPattern), '')).rejects.toThrow('search-invalid-pattern');
});

test('a pattern that would never end holds up nothing else, is ended, and leaves the file alone', async () => {
  const { root, read } = folderOf({ 'a.txt': `${'a'.repeat(60)}!` });
  const file = join(root, 'a.txt');
  const { ino } = statSync(file);
  const { replaceText } = gitOperations().within(500);
  const ended = expect(
    replaceText([file], query('(a+)+$', byPattern), 'b', [root]),
  ).rejects.toThrow('search-replace-timeout');
  const { changes, scanText } = gitOperations().operations;
  expect(await changes(root)).toBeNull();
  expect(await scanText(['xx', '', 'xxxxx'], query('x'), 3)).toMatchObject([
    { index: 0, count: 2 },
    { index: 2, count: 1, lines: [{ line: 1, ranges: [[0, 1]] }] },
  ]);
  await ended;
  expect([read('a.txt'), statSync(file).ino]).toEqual([`${'a'.repeat(60)}!`, ino]);
});
