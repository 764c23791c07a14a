import { expect, test } from 'vitest';
import { pack, unpack } from './packing.ts';

test.each([
  ['absent', undefined],
  ['null', null],
  ['numbers that JSON loses', [Number.NaN, Infinity, -Infinity, -0, 0]],
  ['dates', { begun: new Date(1e12), broken: new Date(Number.NaN) }],
  ['byte arrays', [new Uint8Array([0, 255]), { deep: new Uint8Array() }]],
  ['absent fields and gaps', { a: undefined, list: [undefined, null] }],
  ['a value that looks like a mark', { $: 'NaN', x: [{ $: undefined }] }],
  ['names with a meaning of their own', JSON.parse('{"__proto__":{"a":null},"constructor":1}')],
])('%s arrive as they were sent', (_, value) => {
  expect(unpack(pack(value))).toStrictEqual(value);
});

test('what cannot arrive is refused, and its sender keeps the value', () => {
  const endless: Record<string, unknown> = { amount: Number.NaN };
  expect(unpack(pack([endless, endless]))).toEqual([endless, endless]);
  endless.self = endless;
  for (const value of [endless, () => {}, 1n, new Map([[1, 2]])]) {
    expect(() => pack({ value })).toThrow('cannot be sent');
  }
  expect(endless.amount).toBeNaN();
});
