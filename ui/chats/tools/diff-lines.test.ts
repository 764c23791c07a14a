import { expect, test } from 'vitest';
import { diffLines } from './diff-lines.ts';

test.each([
  [
    'counts the old and the new file apart, anew in each hunk',
    ['@@ -4,2 +7,3 @@', ' a', '-b', '+c', '+d', '\\ No newline', '@@ -20 +30 @@', ' e'],
    ['hunk', 'unchanged 7', 'removed 5', 'added 8', 'added 9', 'note', 'hunk', 'unchanged 30'],
  ],
  ['numbers a new file from 1', ['@@ -0,0 +1,2 @@', '+a', '+'], ['hunk', 'added 1', 'added 2']],
  [
    'takes three signs for the name of a file only before the first hunk',
    ['--- a/q.sql', '+++ b/q.sql', '@@ -1,3 +1,2 @@', '--- comment', '---', '+++i;', ' end'],
    ['note', 'note', 'hunk', 'removed 1', 'removed 2', 'added 1', 'unchanged 2'],
  ],
])('%s', (_, lines, expected) => {
  const read = diffLines(lines).map(({ kind, number }) => `${kind} ${number ?? ''}`.trim());
  expect(read).toEqual(expected);
});
