import { expect, test } from 'vitest';
import type { ListingEntry } from '../../domain/files/file-listings.ts';
import { FileTree } from './file-tree.ts';

const entry = (path: string, kind: ListingEntry['kind'] = 'file'): ListingEntry => ({
  name: path.split('/').at(-1) ?? '',
  path,
  kind,
  size: 1,
});
const ROOT = { path: '/w', label: 'w', kind: 'folder' } as const;

function openTree(folders: Record<string, readonly ListingEntry[] | Error>) {
  const asked: string[] = [];
  const tree = new FileTree(async path => {
    asked.push(path);
    const entries = folders[path];
    if (!entries || entries instanceof Error) throw entries;
    return entries;
  });
  return {
    tree,
    folders,
    asked,
    seen: () =>
      tree
        .rows()
        .map(row => '  '.repeat(row.level - 1) + (row.kind === 'note' ? row.note : row.path)),
  };
}

test('a folder is read when it is opened, and again after a refresh while it is open', async () => {
  const { tree, folders, asked, seen } = openTree({
    '/w': [entry('/w/a', 'dir'), entry('/w/b.txt')],
    '/w/a': [],
  });
  const roots = [ROOT];
  tree.show(roots, 0);
  expect(seen()).toEqual(['/w', '  loading']);
  await expect.poll(seen).toEqual(['/w', '  /w/a', '  /w/b.txt']);
  const key = tree.rows()[1]?.key ?? '';
  tree.toggle(key);
  await expect.poll(seen).toEqual(['/w', '  /w/a', '    empty', '  /w/b.txt']);
  tree.toggle(key);
  tree.toggle(key);
  expect(asked).toEqual(['/w', '/w/a']);

  const [, , , file] = tree.rows();
  folders['/w/a'] = [entry('/w/a/new.txt')];
  tree.show(roots, 1);
  expect(seen()).toContain('    empty');
  await expect.poll(seen).toEqual(['/w', '  /w/a', '    /w/a/new.txt', '  /w/b.txt']);
  // What is as it was isn't drawn again.
  expect(tree.rows()[3]).toBe(file);
});

test('a folder that was renamed stays open, with what is open in it', async () => {
  const { tree, folders, seen } = openTree({
    '/w': [entry('/w/a', 'dir')],
    '/w/a': [entry('/w/a/b', 'dir')],
    '/w/a/b': [],
  });
  const roots = [ROOT];
  tree.show(roots, 0);
  for (const path of ['/w/a', '/w/a/b']) {
    await expect.poll(seen).toContainEqual(expect.stringMatching(`${path}$`));
    tree.toggle(tree.rows().find(row => row.path === path)?.key ?? '');
  }
  folders['/w'] = [entry('/w/new', 'dir')];
  folders['/w/new'] = [entry('/w/new/b', 'dir')];
  folders['/w/new/b'] = [];
  tree.follow('/w/a', '/w/new');
  tree.show(roots, 1);
  await expect.poll(seen).toEqual(['/w', '  /w/new', '    /w/new/b', '      empty']);
});

test('a folder that could not be read is read again when asked', async () => {
  const { tree, folders, seen } = openTree({ '/w': new Error('gone') });
  tree.show([ROOT], 0);
  await expect.poll(seen).toEqual(['/w', '  failed']);
  folders['/w'] = [entry('/w/a.txt')];
  tree.retry('/w');
  await expect.poll(seen).toEqual(['/w', '  /w/a.txt']);
});

test('the answer of an older read is dropped', async () => {
  const reads: PromiseWithResolvers<readonly ListingEntry[]>[] = [];
  const tree = new FileTree(() => {
    const read = Promise.withResolvers<readonly ListingEntry[]>();
    reads.push(read);
    return read.promise;
  });
  tree.show([ROOT], 0);
  tree.show([ROOT], 1);
  reads[1]?.resolve([entry('/w/new')]);
  await reads[1]?.promise;
  reads[0]?.resolve([entry('/w/old')]);
  await expect.poll(() => tree.rows().map(({ path }) => path)).toEqual(['/w', '/w/new']);
});
