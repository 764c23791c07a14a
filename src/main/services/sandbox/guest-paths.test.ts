import { expect, test } from 'vitest';
import { identityHostPath } from './guest-paths.ts';

test.each([
  ['/work', '/home/ann/work'],
  ['/work/chat/a', '/home/ann/work/chat/a'],
  ['/work/../keys', null],
  ['/workshop', null],
  ['/srv/notes//a', '/srv/notes//a'],
  ['/srv/notes-old', null],
])('guests see %s at %s', (path, expected) => {
  expect(identityHostPath(path, '/home/ann/work', [{ hostPath: '/srv/notes/' }])).toBe(expected);
});
