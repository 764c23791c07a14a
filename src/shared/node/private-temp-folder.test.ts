import { chmodSync, mkdirSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { privateTempDir } from './private-temp-folder.ts';

test('a folder that others could read is closed first', async () => {
  const tmp = temporaryFolder();
  mkdirSync(join(tmp, 'shots'));
  chmodSync(join(tmp, 'shots'), 0o755);
  expect(await privateTempDir(['shots', 'inner'], tmp)).toBe(join(tmp, 'shots/inner'));
  expect(statSync(join(tmp, 'shots')).mode & 0o777).toBe(0o700);
});

test.each([
  ['a link to elsewhere', process.getuid?.()],
  ["somebody else's folder", 12_345],
])('%s is passed over for a folder of our own, and that is kept', async (fault, uid) => {
  const tmp = temporaryFolder();
  if (fault.startsWith('a link')) symlinkSync(temporaryFolder(), join(tmp, 'shots'));
  const found = await privateTempDir(['shots'], tmp, uid);
  expect(found).toMatch(/\/tarn-verdal-.{6}$/);
  expect(statSync(found).mode & 0o777).toBe(0o700);
  if (uid === process.getuid?.()) expect(await privateTempDir(['shots'], tmp, uid)).toBe(found);
});
