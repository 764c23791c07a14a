import { execFile } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readFileSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { downloadProjectArchive } from './download-project-archive.ts';
import { zipFolder } from './zip-folder.ts';

const run = promisify(execFile);

/** Another program's view of the archive. */
const LIST = `
import sys, zipfile
with zipfile.ZipFile(sys.argv[1]) as archive:
    assert archive.testzip() is None
    for i in archive.infolist():
        print(i.filename, oct(i.external_attr >> 16), i.date_time[0], len(archive.read(i)))
`;

test('other programs find every file, and nothing that a link leads to', async () => {
  const folder = temporaryFolder();
  const secret = join(temporaryFolder(), 'secret');
  writeFileSync(secret, 'secret');
  mkdirSync(join(folder, 'a/empty'), { recursive: true });
  writeFileSync(join(folder, 'a/я.txt'), 'x'.repeat(300_000));
  writeFileSync(join(folder, 'b'), '', { mode: 0o700 });
  utimesSync(join(folder, 'b'), 0, new Date('1975-05-05').getTime() / 1000);
  symlinkSync(secret, join(folder, 'link'));
  const target = join(temporaryFolder(), 'project.zip');
  await zipFolder(folder, target);
  const { stdout } = await run('python3', ['-c', LIST, target]);
  const year = new Date().getFullYear();
  expect(stdout.trim().split('\n')).toEqual([
    `a/я.txt 0o100644 ${year} 300000`,
    'b 0o100755 1980 0',
  ]);

  const before = readFileSync(target);
  await expect(zipFolder(folder, target)).rejects.toMatchObject({ code: 'EEXIST' });
  expect(readFileSync(target)).toEqual(before);
});

test('a project that the user saves leaves nothing else behind', async () => {
  const scratchFolder = join(temporaryFolder(), 'scratch');
  const target = join(temporaryFolder(), 'site.zip');
  const names: string[] = [];
  const places: string[] = [];
  const deps = {
    scratchFolder,
    async download(parent: string) {
      places.push(parent);
      const folder = join(parent, 'Site-download-Ab12Cd');
      mkdirSync(folder);
      return folder;
    },
    async saveDialog(name: string) {
      names.push(name);
      return names.length === 1 ? null : target;
    },
  };
  expect(await downloadProjectArchive(deps)).toBe(false);
  expect(await downloadProjectArchive(deps)).toBe(true);
  expect(names).toEqual(['Site.zip', 'Site.zip']);
  expect(readFileSync(target)).toHaveLength(22);
  expect(places.filter(existsSync)).toEqual([]);
});
