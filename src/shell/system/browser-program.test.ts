import { chmod, mkdir, writeFile } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { browserCandidates, findBrowserProgram } from './browser-program.ts';

test('the chosen browser comes first, then the first program of the PATH, never a folder or text', async () => {
  const folder = temporaryFolder();
  const [decoys, programs] = [join(folder, 'decoys'), join(folder, 'programs')];
  await mkdir(join(decoys, 'google-chrome'), { recursive: true });
  await mkdir(programs);
  await writeFile(join(decoys, 'chromium'), 'only text');
  for (const name of ['chromium', 'my-browser']) {
    await writeFile(join(programs, name), '');
    await chmod(join(programs, name), 0o755);
  }
  const search = { os: 'linux', env: { PATH: [decoys, programs].join(delimiter) } } as const;

  expect(findBrowserProgram(search)).toBe(join(programs, 'chromium'));
  expect(findBrowserProgram({ ...search, setting: 'my-browser' })).toBe(
    join(programs, 'my-browser'),
  );
  expect(() => findBrowserProgram({ ...search, setting: '/gone/browser' })).toThrow(
    '/gone/browser',
  );
});

test('nothing is looked up in the current folder, on any system', () => {
  const here = { linux: ':.:/usr/bin', darwin: '.:/usr/bin', win32: '.;;C:\\Tools' } as const;
  for (const os of ['linux', 'darwin', 'win32'] as const) {
    const candidates = browserCandidates({ os, env: { PATH: here[os] } });
    expect(candidates).not.toHaveLength(0);
    expect(candidates.filter(path => !/^(\/|[A-Z]:\\)/.test(path))).toEqual([]);
  }
});
