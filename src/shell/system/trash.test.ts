import { existsSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { basename, join } from 'node:path';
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
  const note = readFileSync(join(home, 'data/Trash/info/--help.trashinfo'), 'utf8');
  expect(note).toContain(`Path=${file}\n`);

  await expect(trashItem('linux', file)).rejects.toThrow(/no such file/i);
  writeFileSync(file, 'again');
  writeFileSync(join(home, 'no folder'), '');
  vi.stubEnv('XDG_DATA_HOME', join(home, 'no folder'));
  await expect(trashItem('linux', file)).rejects.toThrow();
  expect(readFileSync(file, 'utf8')).toBe('again');
});

test('items of one name all stay in the trash, and each can be put back by other programs', async () => {
  const home = temporaryFolder();
  vi.stubEnv('XDG_DATA_HOME', join(home, 'data'));
  const file = join(home, `ы %"${'x'.repeat(245)}`);
  const texts = ['one', 'two', 'three'];
  for (const text of texts) {
    writeFileSync(file, text);
    await using folder = await open(home);
    await trashItem('linux', `/proc/self/fd/${folder.fd}/${basename(file)}`);
  }
  const trash = join(home, 'data/Trash');
  const kept = readdirSync(join(trash, 'files'));
  expect(kept.map(name => readFileSync(join(trash, 'files', name), 'utf8')).sort()).toEqual(
    texts.toSorted(),
  );
  for (const name of kept) {
    const note = readFileSync(join(trash, 'info', `${name}.trashinfo`), 'utf8');
    expect(decodeURIComponent(/^Path=(.*)$/m.exec(note)?.[1] ?? '')).toBe(file);
  }
});
