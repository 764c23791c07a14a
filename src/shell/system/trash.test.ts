import { existsSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { trashItem } from './trash.ts';

afterEach(() => vi.unstubAllEnvs());

test('an item lies in the trash afterwards, and a failure leaves it where it was', async () => {
  const home = temporaryFolder();
  vi.stubEnv('HOME', home);
  vi.stubEnv('XDG_DATA_HOME', join(home, 'data'));
  const file = join(home, '--help');
  const link = join(home, 'link');
  writeFileSync(file, 'kept');
  symlinkSync(file, link);

  await trashItem('linux', link);
  expect([existsSync(link), readFileSync(file, 'utf8')]).toEqual([false, 'kept']);
  await trashItem('linux', file);
  expect(existsSync(file)).toBe(false);
  expect(readFileSync(join(home, 'data/Trash/files/--help'), 'utf8')).toBe('kept');

  await expect(trashItem('linux', file)).rejects.toThrow(/no such file/i);
  writeFileSync(file, 'again');
  writeFileSync(join(home, 'no folder'), '');
  vi.stubEnv('XDG_DATA_HOME', join(home, 'no folder'));
  await expect(trashItem('linux', file)).rejects.toThrow();
  expect(readFileSync(file, 'utf8')).toBe('again');
});
