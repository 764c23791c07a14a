import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { FileAccess, FileAccessError } from './file-access.ts';

test('paths count where they really are, by the grants of this moment', async () => {
  const folder = temporaryFolder();
  const [granted, outside, workRoot] = ['granted', 'outside', 'work'].map(name => {
    mkdirSync(join(folder, name));
    writeFileSync(join(folder, name, 'file'), '');
    return join(folder, name);
  }) as [string, string, string];
  symlinkSync(granted, join(folder, 'way in'));
  symlinkSync(join(outside, 'file'), join(granted, 'way out'));
  let grants = [granted, join(folder, 'no longer there')];
  const access = new FileAccess({ grants: () => grants, workRoot });

  expect(await access.resolve(join(folder, 'way in', 'file'))).toBe(join(granted, 'file'));
  const targets = ['granted/way out', 'granted/missing', 'work/file', 'granted/../outside/file'];
  expect(await access.resolveAll(targets.map(target => join(folder, target)))).toEqual([
    null,
    null,
    join(workRoot, 'file'),
    null,
  ]);
  expect(await access.inWorkRoot(join(workRoot, 'not yet there'))).toBe(true);

  grants = [];
  const refusals = [
    [join(granted, 'file'), 'path is outside the folders the user granted and the work folders'],
    [join(granted, 'missing'), 'no such file or folder'],
    ['work/file', 'path must be absolute'],
  ] as const;
  for (const [target, message] of refusals) {
    await expect(access.resolve(target)).rejects.toThrow(new FileAccessError(message));
  }
});
