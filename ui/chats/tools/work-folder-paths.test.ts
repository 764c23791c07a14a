import { expect, test } from 'vitest';
import { withShortPaths } from './work-folder-paths.ts';

test.each([
  ['File not found: /data/My App/work/c1/in/a.txt', 'File not found: in/a.txt'],
  ["open 'C:\\My App\\work\\c1\\a.txt' failed", "open 'a.txt' failed"],
  ['Cannot move /etc/a to /data/work/c1/a', 'Cannot move /etc/a to a'],
  ['Is a folder: /data/work/c1', 'Is a folder: Folder'],
  ['/data/work/c1/a:\n  Line 3: /data/work/c1/b', 'a:\n  Line 3: /data/work/c1/b'],
  ['/data/work/c12/a', '/data/work/c12/a'],
])('%j is shown as %j', (text, shown) => {
  expect(withShortPaths(text, 'c1', 'Folder')).toBe(shown);
});
