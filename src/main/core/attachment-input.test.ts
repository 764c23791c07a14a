import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { AttachmentRegistry } from '../services/attachments/attachment-registry.ts';
import { setLogConsole } from '../services/log.ts';
import { attachItems, attachmentInput } from './attachment-input.ts';

setLogConsole(false);
const MiB = 1024 * 1024;
const pasted = (size: number) => ({ name: 'a.png', bytes: new Uint8Array(size) });

test('only the first 32 items count, and only their known fields', () => {
  const items = Array.from({ length: 33 }, (_, at) => ({ path: `/${at}`, size: at }));
  expect(attachItems(items)).toEqual(items.slice(0, 32).map(({ path }) => ({ path })));
  expect(attachItems([pasted(60 * MiB), pasted(40 * MiB)])).toHaveLength(2);
});

test.each([
  [{ length: 1 }, 'attach items'],
  [[null], 'attach item'],
  [[{ name: 'a.png', bytes: [1, 2] }], 'attach item'],
  [[{ path: ' ' }], 'attach.path is not a path'],
  [[{ path: '/a\0b' }], 'attach.path is not a path'],
  [[{ path: `/${'a'.repeat(1024)}` }], 'attach.path must be a string ≤ 1024'],
  [[{ ...pasted(1), name: 'a'.repeat(513) }], 'attach.name must be a string ≤ 512'],
  [[pasted(60 * MiB), pasted(50 * MiB)], 'attach items over 100 MB'],
  [[pasted(60 * MiB), pasted(50 * MiB), {}], 'attach item'],
])('what a page hands over is checked: %#', (items, reason) => {
  expect(() => attachItems(items)).toThrow(new RegExp(`^${reason}$`));
});

test('files on disk come first, then what was pasted; one that fails is lost alone', async () => {
  const folder = temporaryFolder();
  const file = join(folder, 'notes.txt');
  writeFileSync(file, 'text');
  let closing = false;
  const attachments = new AttachmentRegistry(join(folder, 'attachments'));
  const attachFiles = attachmentInput({ attachments, closing: () => closing });
  const items = [pasted(0), pasted(3), { path: folder }, { path: file }];
  expect(await attachFiles(items)).toMatchObject([
    { name: 'notes.txt', kind: 'file', size: 4 },
    { name: 'a.png', kind: 'image', size: 3 },
  ]);

  rmSync(join(folder, 'attachments'), { recursive: true });
  writeFileSync(join(folder, 'attachments'), 'no folder');
  expect(await attachFiles(items)).toMatchObject([{ name: 'notes.txt' }]);
  await expect(attachFiles([pasted(3)])).rejects.toThrow('EEXIST');

  const late = attachFiles(items);
  closing = true;
  await expect(late).rejects.toThrow('application-closing');
  await expect(attachFiles([])).rejects.toThrow('application-closing');
});
