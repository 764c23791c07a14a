import { execFileSync } from 'node:child_process';
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { startShell, type TestShell } from './fixtures/shell.ts';

let running: TestShell;

beforeAll(async () => {
  running = await startShell(true);
});
afterAll(() => running[Symbol.asyncDispose]());

/** Width and height stand at a fixed place in every PNG. */
function sizeOf(address: string | null): readonly number[] | null {
  if (address === null) return null;
  const [head, data = ''] = address.split(',');
  expect(head).toBe('data:image/png;base64');
  const picture = Buffer.from(data, 'base64');
  return [picture.readUInt32BE(16), picture.readUInt32BE(20)];
}

const svg = (width: number, height: number, content = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`;

test.each([
  ['a large picture becomes small', svg(2000, 1000), [192, 96]],
  ['a wide one stays within twice the height', svg(4000, 400), [192, 19]],
  ['a small one keeps its size', svg(30, 20), [30, 20]],
  ['one too large for any memory has none', svg(60_000, 60_000), null],
  ['a text is no picture', 'Dear Ann', null],
])('%s', async (_, content, size) => {
  const file = join(temporaryFolder(), `it's "a" # picture.svg`);
  writeFileSync(file, content);
  expect(sizeOf(await running.shell.thumbnail(file, 96))).toEqual(size);
});

test('what is no file or too large is never opened', async () => {
  const folder = temporaryFolder();
  const pipe = join(folder, 'pipe.png');
  execFileSync('mkfifo', [pipe]);
  const large = join(folder, 'large.svg');
  writeFileSync(large, svg(10, 10));
  truncateSync(large, 50 * 1024 * 1024 + 1);
  for (const file of [pipe, large, folder, join(folder, 'gone.png')]) {
    expect(await running.shell.thumbnail(file, 96)).toBeNull();
  }
});
