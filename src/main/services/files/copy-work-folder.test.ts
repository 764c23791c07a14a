import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { whileSwapped } from '../../../../test/support/swapped-folder.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { copyWorkFolder } from './copy-work-folder.ts';

const DURATION_MS = 500;

test('a fork gets the files of its source, and keeps those that it has', async () => {
  const { from, to } = workFolders({
    'report.md': 'source',
    'notes.md': 'source',
    'app/node_modules/x/index.js': '',
    'app/.agents/deep': '',
    '.agents/skills/SKILL.md': '',
  });
  symlinkSync('/etc/hostname', join(from, 'link'));
  execFileSync('mkfifo', [join(from, 'pipe')]);
  mkdirSync(to);
  writeFileSync(join(to, 'notes.md'), 'own');

  expect(await copyWorkFolder(from, to)).toEqual([]);
  expect(filesIn(to)).toEqual([
    'app/.agents/deep',
    'app/node_modules/x/index.js',
    'notes.md',
    'report.md',
  ]);
  expect(readFileSync(join(to, 'notes.md'), 'utf8')).toBe('own');
  expect(readFileSync(join(to, 'report.md'), 'utf8')).toBe('source');
});

test('what can be built again stays behind when the folder is big', async () => {
  const { from, to } = workFolders({
    'web/.next/page': '12345',
    'web/node_modules/x': '12345',
    'tool/node_modules/y': '1',
    'web/page.tsx': '1',
  });
  expect(await copyWorkFolder(from, to, 11)).toEqual(['.next', 'node_modules']);
  expect(filesIn(to)).toEqual(['web/page.tsx']);
});

test('a source without a folder of its own gives nothing', async () => {
  const { from, to } = workFolders({});
  expect(await copyWorkFolder(join(from, 'missing'), to)).toEqual([]);
  symlinkSync('/etc', join(from, 'link'));
  expect(await copyWorkFolder(join(from, 'link'), to)).toEqual([]);
});

test('no link that an agent puts in the way leads out of either folder', async () => {
  const { from, to } = workFolders({ 'docs/letter': 'granted' });
  const outside = temporaryFolder();
  writeFileSync(join(outside, 'letter'), 'secret');
  const copied = () => filesIn(to).map(file => readFileSync(join(to, file), 'utf8'));
  const copyAgain = async () => {
    for (const end = Date.now() + DURATION_MS; Date.now() < end || copied().length === 0; ) {
      await copyWorkFolder(from, join(to, `${Date.now()}`)).catch(() => {});
    }
  };
  await whileSwapped(join(from, 'docs'), outside, copyAgain);
  expect(new Set(copied())).toEqual(new Set(['granted']));

  const target = join(to, 'fork');
  mkdirSync(target);
  const empty = temporaryFolder();
  symlinkSync(empty, join(target, 'docs'));
  mkdirSync(join(from, 'docs'), { recursive: true });
  writeFileSync(join(from, 'docs/new'), '');
  await copyWorkFolder(from, target);
  expect(readdirSync(empty)).toEqual([]);
});

function workFolders(files: Readonly<Record<string, string>>) {
  const folder = temporaryFolder();
  const [from, to] = [join(folder, 'source'), join(folder, 'fork')];
  mkdirSync(from);
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(from, path)), { recursive: true });
    writeFileSync(join(from, path), text);
  }
  return { from, to };
}

function filesIn(folder: string): readonly string[] {
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .toSorted();
}
