import { expect, test } from 'vitest';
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

test('while nothing can keep files, their page is told so', async () => {
  let closing = false;
  const attachFiles = attachmentInput({ closing: () => closing });
  expect(await attachFiles([])).toEqual([]);
  await expect(attachFiles([{ path: '/a' }])).rejects.toThrow('attachments-unavailable');
  closing = true;
  await expect(attachFiles([{ path: '/a' }])).rejects.toThrow('application-closing');
});
