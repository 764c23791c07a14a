import { hash } from 'node:crypto';
import { statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { programDigest } from './program-digest.ts';

test.each([
  ['at once', 0],
  ['later', 2500],
])('a program that is changed %s is noticed, whatever its time says', async (_, delay) => {
  const program = join(temporaryFolder(), 'program');
  writeFileSync(program, 'ours');
  const { atime, mtime } = statSync(program);
  await pause(delay);
  await programDigest(program);
  writeFileSync(program, 'evil');
  utimesSync(program, atime, mtime);
  expect(await programDigest(program)).toBe(hash('sha256', 'evil'));
});
