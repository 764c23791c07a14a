import { chmodSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { openPath, showItemInFolder } from './open-path.ts';

afterEach(() => vi.unstubAllEnvs());

/** Puts programs on the PATH that only write down what they are asked for, and end with a code. */
function desktopWith(codes: Readonly<Record<string, number>>) {
  const folder = temporaryFolder();
  const asked = join(folder, 'asked');
  for (const [program, code] of Object.entries(codes)) {
    const file = join(folder, program);
    writeFileSync(
      file,
      `#!/bin/sh\nprintf '%s\\n' '${program}' "$@" >> '${asked}'\nexit ${code}\n`,
    );
    chmodSync(file, 0o755);
  }
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  const file = join(folder, `--it's ", 'x.txt`);
  writeFileSync(file, '');
  return { folder, file, asked: () => readFileSync(asked, 'utf8').trimEnd().split('\n') };
}

test('the file manager shows an item whose name cannot leave its place in the question', async () => {
  const { file, folder, asked } = desktopWith({ gdbus: 0, 'xdg-open': 0 });
  await showItemInFolder('linux', file);
  expect(asked().slice(-2)).toEqual([`['file://${folder}/--it%27s%20%22,%20%27x.txt']`, "''"]);
});

test('without a file manager that can show the item its folder opens', async () => {
  const { file, folder, asked } = desktopWith({ gdbus: 1, 'xdg-open': 0 });
  await showItemInFolder('linux', file);
  expect(asked().slice(-2)).toEqual(['xdg-open', folder]);
  await expect(showItemInFolder('linux', join(folder, 'gone'))).rejects.toThrow('ENOENT');
});

test('what no program opens has a reason', async () => {
  const { file, folder } = desktopWith({ 'xdg-open': 3 });
  expect(await openPath('linux', file)).toBe('no program is set for this kind of file');
  expect(await openPath('linux', join(folder, 'gone'))).toContain('ENOENT');
  vi.stubEnv('PATH', '/nowhere');
  expect(await openPath('linux', file)).toContain('xdg-open');
});
