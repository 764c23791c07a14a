import { existsSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { copyLiveFolder } from './copy-live-folder.ts';

test('what its owner removes meanwhile doesn’t spoil the copy', async () => {
  const [source, target] = [join(temporaryFolder(), 'source'), join(temporaryFolder(), 'target')];
  mkdirSync(join(source, 'z'), { recursive: true });
  for (let number = 100; number < 600; number += 1) writeFileSync(join(source, `${number}`), '');
  const copying = copyLiveFolder(source, target, name => name === '100');
  while (!existsSync(join(target, '101'))) await setImmediate();
  rmSync(source, { recursive: true });
  await copying;
  const copied = readdirSync(target);
  expect(copied).toContain('101');
  expect(copied).not.toContain('100');
  expect(copied.length).toBeLessThan(500);
});
