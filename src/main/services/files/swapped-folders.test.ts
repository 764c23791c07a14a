/** An agent may put a link in the place of a folder at any moment, also between a check and its use. */
import { mkdirSync, readdirSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { whileSwapped } from '../../../../test/support/swapped-folder.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { writeChosen, writeExport } from './chosen-paths.ts';
import { copyTree, removeTree } from './copy-tree.ts';
import { FileAccess } from './file-access.ts';
import { holdFolder } from './held-folder.ts';
import { listWorkFolder } from './work-folders.ts';
import { moveEntry, removeEntry, renameEntry } from './workspace-entries.ts';
import { findFiles, listDir } from './workspace-files.ts';

const NAMES = Array.from({ length: 2000 }, (_, index) => `${index}`);
const DURATION_MS = 500;

interface Place {
  readonly access: FileAccess;
  /** Changes places with a link to a folder outside, which has the same names in it. */
  readonly docs: string;
  readonly other: string;
}

test.each<[string, (place: Place, name: string) => Promise<unknown>]>([
  ['a rename', ({ access, docs }, name) => renameEntry(access, join(docs, name), `new ${name}`)],
  ['a move out', ({ access, docs, other }, name) => moveEntry(access, join(docs, name), other)],
  [
    'a move in',
    ({ access, docs, other }, name) => moveEntry(access, join(other, `o${name}`), docs),
  ],
  ['a removal', ({ access, docs }, name) => removeEntry(access, join(docs, name))],
  [
    'an export',
    ({ access, docs }, name) =>
      writeChosen(access, join(docs, name), place => writeExport(place, 'export')),
  ],
])('%s never touches what lies outside', async (_, change) => {
  const { place, outside } = swappable();
  await whileSwapped(place.docs, outside, async () => {
    const end = Date.now() + DURATION_MS;
    for (const name of NAMES) {
      if (Date.now() > end) break;
      await change(place, name).catch(() => {});
    }
  });
  expectUntouched(outside);
});

test('a folder is copied and removed without what a link inside it leads to', async () => {
  const { place, outside } = swappable();
  rmSync(place.other, { recursive: true });
  const copies = temporaryFolder();
  await using folder = await holdFolder(dirname(dirname(place.docs)));
  await using target = await holdFolder(copies);
  const granted = { folder, name: 'granted' };
  await whileSwapped(place.docs, outside, async () => {
    const end = Date.now() + DURATION_MS;
    for (let copy = 0; Date.now() < end; copy += 1) {
      await copyTree(granted, { folder: target, name: `${copy}` }).catch(() => {});
    }
    await removeTree(granted).catch(() => {});
  });
  const copied = readdirSync(copies, { recursive: true, withFileTypes: true })
    // The link itself is copied too, and followed here.
    .filter(entry => entry.isFile() && realpathSync(entry.parentPath).startsWith(copies))
    .map(entry => readFileSync(join(entry.parentPath, entry.name), 'utf8'));
  expect(copied).not.toContain('secret');
  expectUntouched(outside);
});

test.each<[string, (place: Place) => Promise<unknown>]>([
  ['a listing', ({ docs }) => listDir(docs)],
  ['a search', ({ docs }) => findFiles(docs, 'secret')],
  ['a listing of work', ({ docs }) => listWorkFolder(docs)],
])('%s never shows what lies outside', async (_, look) => {
  const { place } = swappable([]);
  const outside = temporaryFolder();
  writeFileSync(join(outside, 'secret'), '');
  const seen: unknown[] = [];
  await whileSwapped(place.docs, outside, async () => {
    for (const end = Date.now() + DURATION_MS; Date.now() < end || seen.length === 0; ) {
      await look(place).then(
        result => seen.push(result),
        () => {},
      );
    }
  });
  expect(JSON.stringify(seen)).not.toContain('secret');
});

function expectUntouched(outside: string): void {
  expect(readdirSync(outside).toSorted()).toEqual(NAMES.toSorted());
  for (const name of NAMES) expect(readFileSync(join(outside, name), 'utf8')).toBe('secret');
}

function swappable(names: readonly string[] = NAMES) {
  const folder = temporaryFolder();
  const path = (name: string) => join(folder, name);
  for (const name of ['granted/docs', 'granted/other', 'outside']) {
    mkdirSync(path(name), { recursive: true });
  }
  for (const name of names) {
    writeFileSync(path(`granted/docs/${name}`), 'granted');
    writeFileSync(path(`granted/other/o${name}`), 'granted');
    writeFileSync(path(`outside/${name}`), 'secret');
  }
  const access = new FileAccess({ grants: () => [path('granted')], workRoot: path('work') });
  const place = { access, docs: path('granted/docs'), other: path('granted/other') };
  return { place, outside: path('outside') };
}
