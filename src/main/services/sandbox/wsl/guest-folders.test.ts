import { win32 } from 'node:path';
import { expect, test } from 'vitest';
import { relativeBelow, slugFor, underHost } from './guest-folders.ts';

test.each([
  ['C:\\Users\\me\\site', 'site'],
  ['C:\\...', '.'],
  ['C:\\$$$', 'folder'],
  ['C:\\Мой сайт', 'folder'],
  [`C:\\${'a'.repeat(60)}`, 'a'.repeat(40)],
])('%s gets a readable name of its own', (path, name) => {
  expect(slugFor(path)).toMatch(new RegExp(`^${name.replace('.', '\\.')}-[0-9a-f]{8}$`));
  expect(slugFor(path.replace('C:', 'c:')).slice(-8)).toBe(slugFor(path).slice(-8));
  expect(slugFor(path.replace('C:', 'D:'))).not.toBe(slugFor(path));
});

test('a path below a folder leads there and back, and never out', () => {
  const rest = relativeBelow('C:\\Work\\Site\\Index.html', 'c:/work/');
  expect(rest).toBe('Site/Index.html');
  expect(underHost('C:\\Work', rest, win32)).toBe('C:\\Work\\Site\\Index.html');
  expect(underHost('C:\\Work', '', win32)).toBe('C:\\Work');
  expect(underHost('C:\\Work', '/a\\..\\b', win32)).toBeNull();
});
