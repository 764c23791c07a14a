import { expect, test } from 'vitest';
import { isInside } from './paths.ts';

test.each([
  ['/a/b/../c', '/a', 'linux', true],
  ['/a', '/a/', 'linux', true],
  ['/a/bc', '/a/b', 'linux', false],
  ['/a/../../etc', '/', 'linux', false],
  ['/a/../../etc', '/etc', 'linux', false],
  ['/a', '/', 'linux', false],
  ['/', '/', 'linux', false],
  ['/Work/a', '/work', 'linux', false],
  ['/Work/a', '/work', 'darwin', true],
  ['C:\\Work\\A.txt', 'c:/work', 'win32', true],
  ['C:\\Work\\A.txt', 'c:/work', 'darwin', true],
  ['C:\\Work', 'C:\\', 'win32', true],
  ['D:\\Work', 'C:\\', 'win32', false],
  ['\\\\server\\share\\a', '\\\\server\\share', 'win32', true],
  // Names that hold a backslash, as badly unpacked archives leave them beside a folder.
  ['/work\\notes', '/work', 'linux', false],
  ['/x\\..\\work/a', '/work', 'linux', false],
  ['/work/..\\..\\a', '/work', 'linux', true],
] as const)('%s in %s on %s: %s', (child, parent, platform, inside) => {
  expect(isInside(child, parent, platform)).toBe(inside);
});
