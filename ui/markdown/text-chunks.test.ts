import { expect, test } from 'vitest';
import { chunkRuns, chunkText } from './text-chunks.ts';

test.each([
  ['short lines', 'a\n'.repeat(100), [40, 40, 20]],
  ['one long line', 'a'.repeat(10_000), [1, 1, 1]],
  ['a character of two units at the border', `${'a'.repeat(4095)}😀b`, [1, 1]],
  ['nothing', '', []],
])('%s is cut into pieces that make up the whole', (_, text, lines) => {
  const chunks = chunkText(text);
  expect(chunks.map(chunk => chunk.lines)).toEqual(lines);
  expect(chunks.map(chunk => chunk.text).join('')).toBe(text);
  expect(chunks.every(chunk => chunk.text.isWellFormed() && chunk.text.length <= 4096)).toBe(true);
  expect(chunks.every(({ start, text: part }) => text.startsWith(part, start))).toBe(true);
});

test('a run that crosses a border keeps its marks on both sides', () => {
  const strong = [{ kind: 'strong' }] as const;
  const { chunks } = chunkRuns([
    { text: 'a'.repeat(4000), marks: [] },
    { text: 'b'.repeat(200), marks: strong },
  ]);
  expect(chunks.map(({ runs }) => runs.map(run => [run.text.length, run.marks]))).toEqual([
    [
      [4000, []],
      [96, strong],
    ],
    [[104, strong]],
  ]);
});
