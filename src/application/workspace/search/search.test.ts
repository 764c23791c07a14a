import { expect, test } from 'vitest';
import type { PaneRoot } from '../changes/pane-root.ts';
import { findAcrossRoots, folderHint } from './find-across-roots.ts';
import { replaceAcrossRoots } from './replace-across-roots.ts';
import { replacementPreview } from './replacement-preview.ts';

const outer: PaneRoot = { path: '/w', label: 'w', kind: 'folder' };
const inner: PaneRoot = { path: '/w/docs', label: 'docs', kind: 'folder' };
const query = {
  text: '(a+)b',
  regexp: true,
  caseSensitive: false,
  wholeWord: false,
  include: '',
  exclude: '',
};

function found(...paths: readonly string[]) {
  const files = paths.map(path => ({ path, matches: [{ line: 1, text: 'x', ranges: [] }] }));
  return { status: 'fulfilled', value: { files, truncated: false } } as const;
}
const failed = { status: 'rejected', reason: new Error('gone') } as const;

test('a file that lies in two roots is listed once, under the first', () => {
  const { found: files } = findAcrossRoots(
    [outer, inner],
    [found('/w/docs/x/a.md'), found('/w/docs/x/a.md', '/w/docs/b.md')],
    'linux',
  );
  expect(files.map(file => [folderHint(file), file.path])).toEqual([
    ['w/docs/x', '/w/docs/x/a.md'],
    ['docs', '/w/docs/b.md'],
  ]);
});

test('a root that fails is named beside what the others have; alone it is the failure', () => {
  expect(findAcrossRoots([outer, inner], [failed, found('/w/docs/a')], 'linux')).toMatchObject({
    found: [{ path: '/w/docs/a' }],
    failure: null,
    unsearched: ['/w'],
  });
  expect(findAcrossRoots([outer], [failed], 'linux').failure?.cause).toBe(failed.reason);
});

test('unsaved edits may go only where every file of the root was surely replaced', async () => {
  const files = ['/w/a', '/w/b', '/w/docs/c', '/w/docs/d'].map((path, index) => ({
    root: index < 2 ? outer : inner,
    path,
    matches: [],
  }));
  const replaceText = async (root: string) =>
    root === '/w'
      ? { files: 1, replacements: 3, failed: ['/w/b'] }
      : { files: 1, replacements: 1, failed: [] };
  const done = await replaceAcrossRoots(
    { replaceText },
    { query, replacement: 'x', files },
    'linux',
  );
  expect(done).toMatchObject({ replacements: 4, files: 2, failedFiles: 1, confirmed: ['/w/a'] });
});

test.each([
  ['a plain text stands as it is', false, '$1!'],
  ['an expression fills in its groups', true, 'aa!'],
])('%s', (_, regexp, shown) => {
  expect(replacementPreview({ ...query, regexp }, '$1!')('aab')).toBe(shown);
});
