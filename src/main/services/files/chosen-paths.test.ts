import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { openChosen, writeChosen } from './chosen-paths.ts';
import { FileAccess } from './file-access.ts';

test.each([
  ['a file outside', 'outside', true],
  ["the user's link outside", 'shortcut', true],
  ['a granted folder', 'granted/docs', true],
  ["the user's link to a granted folder", 'to docs', true],
  ['a link out of a granted folder', 'granted/out', false],
  ["the user's link to a link out of a granted folder", 'to out', false],
])('what the user chose is used where no agent led it: %s', async (_, way, allowed) => {
  const folder = temporaryFolder();
  const granted = join(folder, 'granted');
  const outside = join(folder, 'outside');
  for (const path of [outside, join(granted, 'docs')]) {
    mkdirSync(path, { recursive: true });
    writeFileSync(join(path, 'file'), 'text');
  }
  symlinkSync(outside, join(folder, 'shortcut'));
  symlinkSync('granted/docs', join(folder, 'to docs'));
  symlinkSync('../outside', join(granted, 'out'));
  symlinkSync('./granted//docs/../out', join(folder, 'to out'));
  const access = new FileAccess({ grants: () => [granted], workRoot: join(folder, 'work') });

  const opened = await openChosen(join(folder, way, 'file'), [granted]);
  await using _file = opened?.handle;
  expect(opened !== null).toBe(allowed);

  const writing = writeChosen(access, join(folder, way, 'new'), async path =>
    writeFileSync(path, 'new'),
  );
  if (allowed) {
    await writing;
    expect(readFileSync(join(folder, way, 'new'), 'utf8')).toBe('new');
  } else {
    await expect(writing).rejects.toThrow('path is outside the folders the user granted');
    expect(readdirSync(outside)).toEqual(['file']);
  }
});
