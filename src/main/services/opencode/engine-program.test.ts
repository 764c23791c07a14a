import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { type EngineSearch, resolveHostOpencode } from './engine-program.ts';

const INSTALLED = 'node_modules/opencode-linux-x64/bin/opencode';
const SHIPPED = 'engine/tarn-agent';
const linux = { platform: 'linux', arch: 'x64', packaged: false } as const;
const signedBy = (answer: boolean) => ({ packaged: true, sameSigner: async () => answer });

test('the installed engine is the one that we know', async () => {
  const folder = process.cwd();
  const search = { packaged: false, resourcesPath: folder, appRoot: join(folder, 'dist/app') };
  expect(await resolveHostOpencode(search)).toMatchObject({ checksum: 'verified' });
});

test('an engine that can’t be read, but might run, is no unknown one', async () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, SHIPPED), { recursive: true });
  const search = { ...linux, packaged: true, resourcesPath: folder, appRoot: folder };
  await expect(resolveHostOpencode(search)).rejects.toThrow();
});

test.each<[string, string, Partial<EngineSearch>, string | undefined]>([
  ['is refused', INSTALLED, {}, 'mismatch'],
  ['is refused without our signature', SHIPPED, signedBy(false), 'mismatch'],
  ['runs when we signed it', SHIPPED, signedBy(true), 'signed'],
  [
    'is no signed one while we develop',
    SHIPPED,
    { ...signedBy(true), packaged: false },
    'mismatch',
  ],
  ['runs where we know none', INSTALLED.replace('x64', 'riscv64'), { arch: 'riscv64' }, 'unknown'],
  ['in the sources is not looked for once installed', INSTALLED, { packaged: true }, undefined],
])('a changed engine %s', async (_, place, search, checksum) => {
  const folder = temporaryFolder();
  const program = join(folder, place);
  mkdirSync(dirname(program), { recursive: true });
  writeFileSync(program, 'changed');
  const found = await resolveHostOpencode({
    ...linux,
    resourcesPath: folder,
    appRoot: folder,
    ...search,
  });
  expect(found?.checksum).toBe(checksum);
});
