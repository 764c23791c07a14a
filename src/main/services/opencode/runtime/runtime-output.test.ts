import { PassThrough, Readable } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { RuntimeOutput } from './runtime-output.ts';

const OMITTED = '[output line omitted: too long]';

async function heard(chunks: readonly (string | Buffer)[]) {
  const output = new RuntimeOutput(['secret-password']);
  const lines: string[] = [];
  await output.listen(Readable.from(chunks), line => lines.push(line));
  return { lines, kept: output.snapshot() };
}

const TREE = Buffer.from('🌲');

test.each([
  [
    'joins a line and a character that came in pieces',
    ['a', TREE.subarray(0, 2), TREE.subarray(2), 'b\r\nc'],
    ['a🌲b', 'c'],
  ],
  ['keeps no blank lines', ['\n \n\na\n'], ['a']],
  ['masks secrets', ['a secret-pass', 'word b\n'], ['a *** b']],
  ['drops a line that is too long', ['x'.repeat(16_384), 'x\nb\n'], [OMITTED, 'b']],
  ['keeps a line that is just short enough', ['x'.repeat(16_384), '\n'], ['x'.repeat(16_384)]],
  [
    'keeps the newest 80 lines',
    [Array.from({ length: 81 }, (_, n) => `${n}\n`).join('')],
    Array.from({ length: 80 }, (_, n) => `${n + 1}`),
  ],
])('%s', async (_, chunks, kept) => {
  expect((await heard(chunks)).kept).toEqual(kept);
});

test('gives whole lines as they are, and none that was too long', async () => {
  const { lines } = await heard(['secret-password\n', 'x'.repeat(20_000), '\nlast']);
  expect(lines).toEqual(['secret-password', 'last']);
});

test('ends with the unfinished lines, the one that grew last at the end, and no half of a secret', async () => {
  const output = new RuntimeOutput(['secret-password']);
  const [first, second] = [new PassThrough(), new PassThrough()];
  for (const stream of [first, second]) void output.listen(stream, () => {});
  for (const [stream, text] of [
    [first, 'whole\none'],
    [second, 'two secr'],
    [first, ' more'],
  ] as const) {
    stream.write(text);
    await nextTurn();
  }
  expect(output.snapshot()).toEqual(['whole', 'two ***', 'one more']);
});
