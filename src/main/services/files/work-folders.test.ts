import { mkdirSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { FileAccessError } from './file-access.ts';
import { listWorkFolder, workFolderPath } from './work-folders.ts';

test('a chat has a folder only under a name that leads nowhere else', () => {
  expect(workFolderPath('/work', 'aB-9_')).toBe(join('/work', 'aB-9_'));
  for (const id of ['', '..', 'a/b', 'a\n', 'a'.repeat(65)]) {
    expect(() => workFolderPath('/work', id)).toThrow('chat id is not a folder name');
  }
});

test('lists the newest files first, without caches, links and what lies too deep', async () => {
  const folder = temporaryFolder();
  const make = (rel: string, seconds: number) => {
    mkdirSync(dirname(join(folder, rel)), { recursive: true });
    writeFileSync(join(folder, rel), 'text');
    utimesSync(join(folder, rel), seconds, seconds);
  };
  make('b', 10);
  make('a', 10);
  make('1/2/3/4/5/6/newest', 20);
  make('1/2/3/4/5/6/7/too deep', 20);
  make('node_modules/x', 20);
  make('.git/x', 20);
  symlinkSync('a', join(folder, 'link'));
  const { files, truncated } = await listWorkFolder(folder);
  expect(truncated).toBe(false);
  expect(files.map(file => file.rel)).toEqual(['1/2/3/4/5/6/newest', 'a', 'b']);
  expect(files[1]).toEqual({ path: join(folder, 'a'), rel: 'a', size: 4, modifiedAt: 10_000 });
});

test('a listing holds 300 files and tells when there are more', async () => {
  const folder = temporaryFolder();
  for (let index = 0; index < 300; index += 1) writeFileSync(join(folder, `${index}`), '');
  expect(await listWorkFolder(folder)).toMatchObject({ truncated: false });
  writeFileSync(join(folder, 'one more'), '');
  const { files, truncated } = await listWorkFolder(folder);
  expect([files.length, truncated]).toEqual([300, true]);
});

test('a missing folder is empty, a link or a file in its place a failure', async () => {
  const folder = temporaryFolder();
  const path = join(folder, 'chat');
  expect(await listWorkFolder(path)).toEqual({ path, files: [], truncated: false });
  symlinkSync('/', path);
  await expect(listWorkFolder(path)).rejects.toThrow(FileAccessError);
  const file = join(folder, 'file');
  writeFileSync(file, '');
  await expect(listWorkFolder(file)).rejects.toThrow(FileAccessError);
});

test('folders may vanish while they are listed', async () => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'stays'), '');
  for (let round = 0; round < 20; round += 1) {
    for (let index = 0; index < 20; index += 1) {
      mkdirSync(join(folder, `${index}`));
      writeFileSync(join(folder, `${index}/file`), '');
    }
    const listing = listWorkFolder(folder);
    for (let index = 19; index >= 0; index -= 1) {
      rmSync(join(folder, `${index}`), { recursive: true });
      await new Promise(setImmediate);
    }
    expect((await listing).files.map(file => file.rel)).toContain('stays');
  }
});
