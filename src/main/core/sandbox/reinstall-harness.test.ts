import { existsSync, mkdirSync, renameSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { type HarnessReinstall, reinstallHarness } from './reinstall-harness.ts';

test('the engine loses its own files and nothing else', async () => {
  const { profile, harness } = profileOfEngine();
  await reinstallHarness(harness);
  expect(existsSync(join(profile, 'engine/cache'))).toBe(false);
  expect(existsSync(join(profile, 'engine/data'))).toBe(true);
});

test.each<[string, string, (profile: string) => Partial<HarnessReinstall>]>([
  [
    'the program was changed',
    'harness-binary-mismatch',
    () => ({ verify: async () => 'mismatch' }),
  ],
  ['there is no program', 'harness-binary-missing', () => ({ verify: async () => null })],
  [
    'a task starts meanwhile',
    'harness-busy',
    () => {
      let running = false;
      return {
        busy: () => running,
        async verify() {
          running = true;
          return 'verified';
        },
      };
    },
  ],
  [
    'the way there leads elsewhere',
    'harness-folder-unsafe',
    profile => {
      renameSync(join(profile, 'engine'), join(profile, 'elsewhere'));
      symlinkSync('elsewhere', join(profile, 'engine'));
      return {};
    },
  ],
])('nothing is removed when %s', async (_, code, changes) => {
  const { profile, harness } = profileOfEngine();
  await expect(reinstallHarness({ ...harness, ...changes(profile) })).rejects.toMatchObject({
    code,
  });
  expect(existsSync(join(profile, 'engine/cache'))).toBe(true);
});

function profileOfEngine() {
  const profile = temporaryFolder();
  for (const folder of ['cache', 'data']) {
    mkdirSync(join(profile, 'engine', folder), { recursive: true });
  }
  const harness: HarnessReinstall = {
    busy: () => false,
    async stop() {},
    verify: async () => 'verified',
    profile,
    log() {},
  };
  return { profile, harness };
}
