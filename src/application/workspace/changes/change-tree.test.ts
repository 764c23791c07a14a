import { expect, test } from 'vitest';
import { remoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import { buildChangeIndex, changeKey } from './change-index.ts';
import { buildChangeTree } from './change-tree.ts';

const changed = (path: string) => ({ path, status: 'modified' as const });

test('a change marks its row and the folders around it as the system compares names', () => {
  const windows = buildChangeIndex(
    [{ root: 'C:\\Work\\', changes: [changed('Src/A.ts')] }],
    'win32',
  );
  expect(windows.files.has(changeKey('c:\\work\\src\\a.TS', 'win32'))).toBe(true);
  expect([...windows.dirs]).toEqual([changeKey('C:\\Work\\src', 'win32')]);
  const linux = buildChangeIndex([null, { root: '/w', changes: [changed('A.ts')] }], 'linux');
  expect([...linux.files.keys()]).toEqual(['/w/A.ts']);
});

test('a change on a server marks the row of its address', () => {
  const root = remoteWorkspacePath('chat_1');
  const { files } = buildChangeIndex([{ root, changes: [changed('My docs/ё.md')] }], 'win32');
  const row = remoteWorkspacePath('chat_1', 'My docs/ё.md');
  expect(files.has(changeKey(row, 'win32'))).toBe(true);
});

test('folders that hold nothing but the next one are one row, with the sums of their files', () => {
  const change = (path: string) => ({ path, additions: 1, deletions: 2 });
  const tree = buildChangeTree(['z.ts', 'a/b/c/2.ts', 'a/b/c/1.ts', 'a.ts'].map(change));
  expect(tree).toEqual([
    {
      kind: 'dir',
      name: 'a/b/c',
      path: 'a/b/c',
      additions: 2,
      deletions: 4,
      files: 2,
      children: [
        { kind: 'file', name: '1.ts', change: change('a/b/c/1.ts') },
        { kind: 'file', name: '2.ts', change: change('a/b/c/2.ts') },
      ],
    },
    { kind: 'file', name: 'a.ts', change: change('a.ts') },
    { kind: 'file', name: 'z.ts', change: change('z.ts') },
  ]);
});
