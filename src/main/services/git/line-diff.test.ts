import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { countChange, diffOf, diffOfPatches } from './line-diff.ts';
import { workBytes } from './working-file.ts';

const bytes = (text: string) => Buffer.from(text);
const zeroAt = (place: number) => Buffer.alloc(9000, 'a').fill(0, place, place + 1);

test.each([
  ['added and removed lines', bytes('a\nb\nc\n'), bytes('a\nx\ny\nc\n'), [2, 1, false]],
  ['other line ends only', bytes('a\r\nb\r\n'), bytes('a\nb\n'), null],
  ['a zero byte near the start', bytes('a'), zeroAt(7999), [0, 0, true]],
  ['a zero byte further on', bytes('b'), zeroAt(8000), [1, 1, false]],
  ['a file that is too large to read', bytes('a'), 'large' as const, [0, 0, true]],
])('counts %s', (_, before, after, expected) => {
  const change = countChange('a.txt', 'modified', before, after);
  expect(change && [change.additions, change.deletions, change.binary]).toStrictEqual(expected);
});

test('numbers the lines of a change in both files, and leaves out the note on the last line', () => {
  expect(diffOf('a', 'modified', bytes('one\ntwo'), bytes('one\n2\n3'))).toMatchObject({
    truncated: false,
    hunks: [
      {
        header: '@@ -1,2 +1,3 @@',
        lines: [
          { kind: 'ctx', text: 'one', oldNo: 1, newNo: 1 },
          { kind: 'del', text: 'two', oldNo: 2, newNo: null },
          { kind: 'add', text: '2', oldNo: null, newNo: 2 },
          { kind: 'add', text: '3', oldNo: null, newNo: 3 },
        ],
      },
    ],
  });
  expect(diffOf('a', 'added', null, bytes('one\n')).hunks[0]?.header).toBe('@@ -0,0 +1,1 @@');
  const patch = '--- a\n+++ a\n@@ -0,0 +1,1 @@\n+one\n';
  expect(diffOfPatches('a', 'added', [patch])).toStrictEqual(
    diffOf('a', 'added', null, bytes('one\n')),
  );
});

test('cuts a difference that nobody could read, and gives up one that would take long', () => {
  const long = diffOf('a', 'added', null, bytes('line\n'.repeat(5001)));
  expect([long.truncated, long.hunks[0]?.lines.length]).toStrictEqual([true, 5000]);
  const random = (seed: number) =>
    Array.from({ length: 60_000 }, (_, at) => (at * seed) % 59_999).join('\n');
  const change = countChange('a', 'modified', bytes(random(7)), bytes(random(11)));
  expect(change).toMatchObject({ incomplete: true, additions: 0, deletions: 0 });
});

test('reads a working file up to its limit', async () => {
  const folder = temporaryFolder();
  await writeFile(join(folder, 'fits'), Buffer.alloc(1_000_000));
  await writeFile(join(folder, 'large'), Buffer.alloc(1_000_001));
  expect((await workBytes(folder, 'fits'))?.length).toBe(1_000_000);
  expect(await workBytes(folder, 'large')).toBe('large');
  expect(await workBytes(folder, 'fits/inside')).toBeNull();
});
