import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { killInTheMidst } from '../../../test/support/killed-process.ts';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { writeFileAtomic, writeFileAtomicSync } from './atomic-write.ts';

const variants = [
  ['waiting', writeFileAtomic],
  [
    'at once',
    async (...args: Parameters<typeof writeFileAtomicSync>) => writeFileAtomicSync(...args),
  ],
] as const;

test.each(variants)('replaces a file with exactly the asked permissions (%s)', async (_, write) => {
  const folder = temporaryFolder();
  const path = join(folder, 'marker.json');
  writeFileSync(path, 'an older and longer text', { mode: 0o644 });
  await write(path, 'new');
  expect(readFileSync(path, 'utf8')).toBe('new');
  expect(statSync(path).mode & 0o777).toBe(0o600);
  // The usual creation mask would take the group's right to write.
  await write(path, Buffer.from([0, 255]), { mode: 0o664, syncDirectory: false });
  expect(readFileSync(path)).toEqual(Buffer.from([0, 255]));
  expect(statSync(path).mode & 0o777).toBe(0o664);
  expect(readdirSync(folder)).toEqual(['marker.json']);
});

test.each(variants)('a write that fails leaves nothing behind (%s)', async (_, write) => {
  const folder = temporaryFolder();
  const path = join(folder, 'a folder cannot be replaced by a file');
  mkdirSync(path);
  await expect(write(path, 'new')).rejects.toThrow();
  expect(readdirSync(folder)).toHaveLength(1);
});

test('a refused check keeps the old file, and nobody learns its name meanwhile', async () => {
  const folder = temporaryFolder();
  const path = join(folder, 'secret-plan.txt');
  writeFileSync(path, 'old');
  let names: string[] = [];
  const beforeRename = async () => {
    names = readdirSync(folder);
    throw new Error('overtaken');
  };
  await expect(writeFileAtomic(path, 'new', { anonymous: true, beforeRename })).rejects.toThrow(
    'overtaken',
  );
  expect(names).toEqual([
    expect.stringMatching(/^\.tarn-write\.[0-9a-f]{24}\.tmp$/),
    'secret-plan.txt',
  ]);
  expect(readdirSync(folder)).toEqual(['secret-plan.txt']);
  expect(readFileSync(path, 'utf8')).toBe('old');
});

test('whoever reads a file while it is written, or after its writer was killed, finds it whole', async () => {
  const path = join(temporaryFolder(), 'state');
  const size = 1_000_000;
  const script = `
    import { writeFileAtomicSync } from ${JSON.stringify(import.meta.resolve('./atomic-write.ts'))};
    for (let turn = 0; ; turn += 1) {
      writeFileAtomicSync(${JSON.stringify(path)}, String(turn % 10).repeat(${size}));
      if (turn === 0) process.stdout.write('started');
    }`;
  const expectWhole = () => {
    const text = readFileSync(path, 'utf8');
    expect(text === text.charAt(0).repeat(size)).toBe(true);
  };
  await killInTheMidst(script, () => {
    for (let reading = 0; reading < 50; reading += 1) expectWhole();
  });
  expectWhole();
});
