import { expect, test } from 'vitest';
import { remoteWorkspacePath } from '../../domain/servers/remote-workspace-path.ts';
import { canMoveInto, fileSchemeUrl, rootContaining } from './workspace-paths.ts';

test.each([
  ['/w/a.txt', '/w/b', true],
  ['/w/a.txt', '/w/', false],
  ['/w/a', '/w/a/', false],
  ['/w/a', '/w/a/b', false],
  ['/w/a', '/w/ab', true],
  ['/w/a.txt', remoteWorkspacePath('chat_1'), false],
])('%s moves into %s: %s', (source, target, allowed) => {
  expect(canMoveInto(source, target)).toBe(allowed);
});

test('the root of a file is told as the system compares paths', () => {
  const roots = [{ path: 'C:\\Work' }, { path: 'C:\\Work2\\' }];
  expect(rootContaining('c:\\work2\\a', roots, 'win32')).toBe(roots[1]);
  expect(rootContaining('c:\\work2\\a', roots, 'linux')).toBeUndefined();
});

test('the address of a file holds any name', () => {
  const url = fileSchemeUrl('/работа/?>.txt');
  expect(url).toMatch(/^tarn-file:\/\/local\/[\w-]+$/);
  const name = url.split('/').at(-1) ?? '';
  expect(Buffer.from(name, 'base64url').toString()).toBe('/работа/?>.txt');
});
