import { expect, test } from 'vitest';
import { createdDiff, diffHunks } from './diff-hunks.ts';

test('a difference keeps its changed lines, also those that look like the names of files', () => {
  const hunk = '@@ -1,2 +1,2 @@\n--- old\n+++ new\n same\n\\ No newline at end of file';
  expect(
    diffHunks(`Index: a\n--- a\n+++ a\n${hunk}\n\nIndex: b\n--- b\n+++ b\n@@ -1 +1 @@\n-1\n+2`),
  ).toBe(`${hunk}\n@@ -1 +1 @@\n-1\n+2`);
  expect(diffHunks('no hunk')).toBe('no hunk');
  expect(createdDiff('a\r\nb\n\n')).toBe('@@ -0,0 +1,3 @@\n+a\r\n+b\n+');
  expect(createdDiff('x'.repeat(200_001))).toBeUndefined();
});
