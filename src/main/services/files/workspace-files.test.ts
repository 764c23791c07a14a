import {
  chmodSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { killInTheMidst } from '../../../../test/support/killed-process.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { findFiles, listDir, readTextInside, writeText } from './workspace-files.ts';

test('a folder lists its folders first, then its files as people count', async () => {
  const folder = temporaryFolder();
  for (const name of ['file10', 'file9', 'Äpfel', 'banana', 'a "b"\n c']) {
    writeFileSync(join(folder, name), name);
  }
  mkdirSync(join(folder, 'zoo'));
  symlinkSync('zoo', join(folder, 'link'));
  const entries = await listDir(folder, 'en');
  expect(entries.map(({ name, kind, size }) => [name, kind, size])).toEqual([
    ['zoo', 'dir', 0],
    ['a "b"\n c', 'file', 8],
    ['Äpfel', 'file', 6],
    ['banana', 'file', 6],
    ['file9', 'file', 5],
    ['file10', 'file', 6],
    ['link', 'file', 3],
  ]);
  await expect(listDir(join(folder, 'missing'))).rejects.toThrow('ENOENT');
});

test('a folder that is too large tells how much it leaves out', async () => {
  const folder = temporaryFolder();
  for (let index = 0; index < 3005; index += 1) writeFileSync(join(folder, `${index}`), '');
  const entries = await listDir(folder);
  expect(entries).toHaveLength(3001);
  expect(entries.at(-1)).toEqual({
    name: '… +5',
    path: folder,
    kind: 'dir',
    size: 0,
    truncated: true,
  });
});

test('files are found by a part of their name, but not in what tools and builds make', async () => {
  const folder = temporaryFolder();
  for (const place of ['', 'docs/deep', '.git', 'docs/dist', 'node_modules/readme']) {
    mkdirSync(join(folder, place), { recursive: true });
    writeFileSync(join(folder, place, 'readme.md'), '');
  }
  symlinkSync('readme.md', join(folder, 'readme-link'));
  symlinkSync('docs', join(folder, 'more'));
  expect(await findFiles(folder, ' README ')).toEqual([
    { path: join(folder, 'readme.md'), rel: 'readme.md' },
    { path: join(folder, 'docs/deep/readme.md'), rel: 'docs/deep/readme.md' },
  ]);
  expect(await findFiles(folder, 'readme', 1)).toHaveLength(1);
  expect(await findFiles(folder, '  ')).toEqual([]);
  expect(await findFiles(join(folder, 'missing'), 'readme')).toEqual([]);
});

test.each([
  ['an empty file', '', { kind: 'text', text: '', size: 0, truncated: false }],
  ['a byte order mark', '\uFEFFa', { kind: 'text', text: '\uFEFFa', size: 4, truncated: false }],
  ['a letter at the cut', 'abcdeя', { kind: 'text', text: 'abcde', size: 7, truncated: true }],
  ['no text', 'a\0b', { kind: 'binary', size: 3 }],
])('reads %s', async (_, content, expected) => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'file'), content);
  expect(await readTextInside(join(folder, 'file'), [folder], 6)).toEqual(expected);
});

test('a saved text replaces the file, which keeps its permissions', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'run me');
  writeFileSync(file, 'an older and longer text');
  chmodSync(file, 0o775);
  await writeText(file, 'новый', [folder]);
  expect(readFileSync(file, 'utf8')).toBe('новый');
  expect(statSync(file).mode & 0o777).toBe(0o775);
  expect(readdirSync(folder)).toEqual(['run me']);
});

test('what must not be edited stays as it is', async () => {
  const folder = temporaryFolder();
  const granted = join(folder, 'granted');
  mkdirSync(join(granted, '.Git'), { recursive: true });
  const windows1251 = Buffer.from([0xcf, 0xf0, 0xe8]);
  const contents = { text: 'old', binary: 'a\0b', '.Git/config': 'old', '../outside': 'old' };
  for (const [name, content] of Object.entries(contents)) {
    writeFileSync(join(granted, name), content);
  }
  writeFileSync(join(granted, 'windows-1251'), windows1251);
  writeFileSync(join(granted, 'large'), 'x'.repeat(1_000_001));
  symlinkSync('text', join(granted, 'link'));
  symlinkSync('.Git', join(granted, 'settings'));
  const refusals = [
    ['.Git/config', 'new', 'files inside .git are not edited'],
    ['settings/config', 'new', 'file is outside the granted folders'],
    ['../outside', 'new', 'file is outside the granted folders'],
    ['text', 'я'.repeat(500_001), 'file too large to save'],
    // Its end was never shown.
    ['large', 'x'.repeat(1_000_000), 'file too large to save'],
    ['link', 'new', 'not a file'],
    ['missing', 'new', 'not a file'],
    ['binary', 'new', 'binary files are not edited'],
    // As it was shown, with a letter added: the old ones would be lost.
    ['windows-1251', `${windows1251}!`, 'binary files are not edited'],
  ] as const;
  for (const [name, text, message] of refusals) {
    await expect(writeText(join(granted, name), text, [granted]), name).rejects.toThrow(message);
  }
  for (const [name, content] of Object.entries(contents)) {
    expect(readFileSync(join(granted, name), 'utf8')).toBe(content);
  }
  expect(readFileSync(join(granted, 'windows-1251'))).toEqual(windows1251);
  expect(statSync(join(granted, 'large')).size).toBe(1_000_001);
  expect(readdirSync(granted)).toHaveLength(7);
});

test('a file that another program replaces during the save is not overwritten', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'file');
  writeFileSync(file, 'old');
  writeFileSync(join(folder, 'theirs'), 'theirs');
  const saving = writeText(file, 'x'.repeat(1_000_000), [folder]);
  // The new text is being written beside the old one.
  while (readdirSync(folder).length < 3) await new Promise(setImmediate);
  renameSync(join(folder, 'theirs'), file);
  await expect(saving).rejects.toThrow('not a file');
  expect(readFileSync(file, 'utf8')).toBe('theirs');
  expect(readdirSync(folder)).toEqual(['file']);
});

test('a save that is killed midway leaves a whole text', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'file');
  const size = 1_000_000;
  writeFileSync(file, '0'.repeat(size));
  const script = `
    import { writeText } from ${JSON.stringify(import.meta.resolve('./workspace-files.ts'))};
    process.stdout.write('started');
    for (let turn = 0; ; turn += 1) {
      await writeText(${JSON.stringify(file)}, String(turn % 10).repeat(${size}), [${JSON.stringify(folder)}]);
    }`;
  await killInTheMidst(script, () => new Promise(resolve => setTimeout(resolve, 100)));
  const text = readFileSync(file, 'utf8');
  expect(text === text.charAt(0).repeat(size)).toBe(true);
});
