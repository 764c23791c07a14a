import { expect, test } from 'vitest';
import { attachItems, attachments } from './attachments.ts';
import { IpcValidationError } from './ipc-validate.ts';

const MiB = 1024 * 1024;
const pasted = (size: number) => ({ name: 'a.png', bytes: new Uint8Array(size) });
const image = { id: 'a1', name: 'a.png', kind: 'image', size: 3 };
const sent = (value: unknown) => attachments(value, true);

test('a message keeps the known fields of its attachments', () => {
  const given = [
    { ...image, preview: 'data:' },
    { id: 'a2', name: '', kind: 'folder', size: '3' },
  ];
  expect(sent(given)).toStrictEqual([image, { id: 'a2', name: '', kind: 'file', size: 0 }]);
});

test('a message with too many attachments is refused, or cut where limits are not strict', () => {
  const many = Array.from({ length: 33 }, (_, at) => ({ ...image, id: `a${at}` }));
  expect(attachments(many, false)).toStrictEqual(many.slice(0, 32));
  expect(sent(many.slice(0, 32))).toHaveLength(32);
  expect(() => sent(many)).toThrow(new IpcValidationError('attachments: maximum 32 entries'));
});

test('only the first 32 files that a page hands over count, and only their known fields', () => {
  const items = Array.from({ length: 33 }, (_, at) => ({ path: `/${at}`, size: at }));
  expect(attachItems(items)).toEqual(items.slice(0, 32).map(({ path }) => ({ path })));
  expect(attachItems([pasted(60 * MiB), pasted(40 * MiB)])).toHaveLength(2);
});

test.each<[reason: string, check: (value: unknown) => unknown, value: unknown]>([
  ['attachments', sent, undefined],
  ['attachment', sent, ['a1']],
  ['attachment.id is not an id', sent, [{ ...image, id: '../a' }]],
  ['attachment.name must be a string ≤ 512', sent, [{ ...image, name: 'a'.repeat(513) }]],
  ['attachment.size', sent, [{ ...image, size: -1 }]],
  ['attachment.size', sent, [{ ...image, size: Number.NaN }]],
  ['attach items', attachItems, { length: 1 }],
  ['attach item', attachItems, [null]],
  ['attach item', attachItems, [{ name: 'a.png', bytes: [1, 2] }]],
  ['attach.path is not a path', attachItems, [{ path: ' ' }]],
  ['attach.path is not a path', attachItems, [{ path: '/a\0b' }]],
  ['attach.path must be a string ≤ 1024', attachItems, [{ path: `/${'a'.repeat(1024)}` }]],
  ['attach.name must be a string ≤ 512', attachItems, [{ ...pasted(1), name: 'a'.repeat(513) }]],
  ['attach items over 100 MB', attachItems, [pasted(60 * MiB), pasted(50 * MiB)]],
  ['attach item', attachItems, [pasted(60 * MiB), pasted(50 * MiB), {}]],
])('refuses with "%s"', (reason, check, value) => {
  expect(() => check(value)).toThrow(new IpcValidationError(reason));
});
