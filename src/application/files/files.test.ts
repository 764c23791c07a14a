import { expect, test } from 'vitest';
import { remoteWorkspacePath } from '../../domain/servers/remote-workspace-path.ts';
import {
  EMPTY_FILE_TABS,
  tabsAfterClose,
  tabsAfterOpen,
  tabsAfterRetarget,
  tabsToClose,
} from './file-tabs.ts';
import { highlightLanguageFor, lineEndingOf, withLineEnding } from './file-texts.ts';
import { flattenRootChanges } from './root-changes.ts';
import { canMoveInto, fileSchemeUrl, rootOfPath } from './workspace-paths.ts';

test('the thirteenth file takes the place of the first, an open one stays where it is', () => {
  const paths = Array.from({ length: 13 }, (_, index) => `/${index}`);
  const open = paths.reduce(tabsAfterOpen, EMPTY_FILE_TABS);
  expect([open.tabs.length, open.tabs[0], open.active]).toEqual([12, '/1', '/12']);
  expect(tabsAfterOpen(open, '/1')).toEqual({ tabs: open.tabs, active: '/1' });
});

test('closing the active tab shows its neighbour', () => {
  const open = { tabs: ['a', 'b', 'c'], active: 'b' };
  expect(tabsAfterClose(open, 'b')).toEqual({ tabs: ['a', 'c'], active: 'c' });
  expect(tabsAfterClose({ ...open, active: 'c' }, 'c')).toEqual({ tabs: ['a', 'b'], active: 'b' });
  expect(tabsAfterClose({ tabs: ['a'], active: 'a' }, 'a')).toEqual(EMPTY_FILE_TABS);
  expect(tabsAfterClose(open, 'x')).toBe(open);
  expect(tabsToClose(open, 'b', 'right')).toEqual(['c']);
});

test('tabs follow a folder that moves, and close with one that is removed', () => {
  const open = { tabs: ['/a/x', '/ab', '/a/y', '/b/x'], active: '/a/y' };
  expect(tabsAfterRetarget(open, '/a', '/b')).toEqual({
    tabs: ['/b/x', '/ab', '/b/y'],
    active: '/b/y',
  });
  expect(tabsAfterRetarget(open, '/a', null)).toEqual({ tabs: ['/ab', '/b/x'], active: '/b/x' });
});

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
  expect(rootOfPath('c:\\work2\\a', roots, 'win32')).toBe(roots[1]);
  expect(rootOfPath('c:\\work2\\a', roots, 'linux')).toBeUndefined();
});

test('an edited file keeps the line endings it had', () => {
  expect(withLineEnding('a\nb\r\nc', lineEndingOf('x\r\ny'))).toBe('a\r\nb\r\nc');
  expect(lineEndingOf('\nx\r\n')).toBe('\n');
});

test.each([
  ['/w/Dockerfile.dev', 'dockerfile'],
  ['C:\\w\\.env.local', 'ini'],
  ['Makefile', 'makefile'],
  ['a.TSX', 'typescript'],
  ['a.constructor', null],
])('%s is coloured as %s', (path, language) => {
  expect(highlightLanguageFor(path)).toBe(language);
});

test('the address of a file holds any name', () => {
  const url = fileSchemeUrl('/работа/?>.txt');
  expect(url).toMatch(/^tarn-file:\/\/local\/[\w-]+$/);
  const name = url.split('/').at(-1) ?? '';
  expect(Buffer.from(name, 'base64url').toString()).toBe('/работа/?>.txt');
});

test('with several roots each changed file names its own', () => {
  const root = (name: string, truncated: boolean) => ({
    name,
    folder: `/${name}`,
    changes: { changes: [{ path: 'x', additions: 2, deletions: 1 }], truncated },
  });
  expect(flattenRootChanges([root('a', false), root('b', true)])).toMatchObject({
    files: [{ label: 'a/x', folder: '/a' }, { label: 'b/x' }],
    additions: 4,
    deletions: 2,
    truncated: true,
  });
  expect(flattenRootChanges([root('a', false)])?.files[0]?.label).toBe('x');
  expect(flattenRootChanges([])).toBeNull();
});
