import { readdirSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { CallImports } from './call-imports.ts';

const FILE = { name: 'talk.ogg', type: '', size: 5000, durationSec: 10 };
const seconds = (count: number) => new Uint8Array(count * 16_000 * 2);

test('one import runs at a time, and gives way once nothing came for a minute', async () => {
  const { imports, later, files } = importing();
  const first = await imports.start(FILE, 'one');
  later(30_000);
  await imports.append(first, seconds(1), 'one');
  later(59_999);
  await expect(imports.start(FILE, 'two')).rejects.toThrow('import-busy');
  later(1);
  const second = await imports.start(FILE, 'two');
  await expect(imports.append(first, seconds(1), 'one')).rejects.toThrow('import-unknown');
  expect(files()).toEqual([`${second}.wav`]);
});

test('only who began an import can go on with it, and it ends with them', async () => {
  const { imports, files } = importing();
  const id = await imports.start(FILE, 'one');
  await expect(imports.append(id, seconds(1), 'two')).rejects.toThrow('import-unknown');
  await expect(imports.finish(id, 'two')).rejects.toThrow('import-unknown');
  await imports.cancel(id, 'two');
  imports.callerGone('two');
  await imports.append(id, seconds(1), 'one');
  imports.callerGone('one');
  await expect(imports.append(id, seconds(1), 'one')).rejects.toThrow('import-unknown');
  expect(files()).toEqual([]);
});

test.each([
  ['more sound than the file said', 16, 'import-too-long'],
  ['next to no sound', 0.5, 'import-empty'],
  ['a call that nobody takes in', 2, 'no place'],
])('%s leaves no file behind', async (_, length, reason) => {
  const { imports, files } = importing();
  const id = await imports.start(FILE, 'one');
  const whole = imports.append(id, seconds(length), 'one').then(() => imports.finish(id, 'one'));
  await expect(whole).rejects.toThrow(reason);
  expect(files()).toEqual([]);
});

test('what a run that was cut short has left is deleted', async () => {
  const dir = temporaryFolder();
  await mkdir(join(dir, 'imports'));
  await writeFile(join(dir, 'imports/half.wav'), 'half');
  const { imports, files } = importing(dir);
  await imports.dispose();
  expect(files()).toEqual([]);
});

function importing(dir = temporaryFolder()) {
  let now = 0;
  const imports = new CallImports({
    dir,
    adopt: () => Promise.reject(new Error('no place')),
    language: () => 'en',
    log() {},
    now: () => now,
  });
  return {
    imports,
    later(ms: number) {
      now += ms;
    },
    files: () => readdirSync(dir).flatMap(name => readdirSync(join(dir, name))),
  };
}
