import { expect, test } from 'vitest';
import { remoteWorkspacePath } from '../servers/remote-workspace-path.ts';
import { clipName, fileExtension, lastSegment, safeFileName } from './file-names.ts';

test.each([
  ['what a system refuses', 'a/b: what?\u202e ', 'a b what'],
  ['leading dots, also behind blanks', '. ..profile', 'profile'],
  ['a device', 'CON', '_CON'],
  ['a device with an extension', 'nul.txt', '_nul.txt'],
  ['a word that begins like a device', 'console', 'console'],
  ['nothing usable', '<:|>', 'chat'],
  ['no title', undefined, 'chat'],
  ['300 letters', 'ж'.repeat(300), 'ж'.repeat(80)],
  ['300 emoji, of which none is split', '😀'.repeat(300), '😀'.repeat(62)],
])('a file name for %s', (_, title, name) => {
  expect(safeFileName(title, 'chat', { affixBytes: 5 })).toBe(name);
});

test('a clipped name never ends in a dot or blank', () => {
  expect(clipName('abc. . .', 255, 255)).toBe('abc');
  expect(clipName('abc. def', 5, 255)).toBe('abc');
});

test.each([
  ['Archive.TAR.GZ', 'gz'],
  ['/home/me/.profile', ''],
  ['C:\\notes.d\\readme', ''],
  ['/srv/site.old//', 'old'],
])('the extension of %s is "%s"', (path, extension) => {
  expect(fileExtension(path)).toBe(extension);
});

test('a file on a server is called as there, and nothing that only looks like its address leaves a folder', () => {
  expect(lastSegment(remoteWorkspacePath('chat_1', 'мои/список 1.md'))).toBe('список 1.md');
  expect(lastSegment('tarn-remote://chat_1/..%2F..%2Fnotes')).toBe('');
});
