import { expect, test } from 'vitest';
import { equal } from './unknown-values.ts';

test.each([
  ['the order of keys', { a: 1, b: [1] }, { b: [1], a: 1 }, true],
  ['the order of entries', [1, 2], [2, 1], false],
  ['a key more', { a: 1 }, { a: 1, b: 2 }, false],
  ['an inherited key', { constructor: undefined }, { a: undefined }, false],
  ['an empty list and an empty record', [], {}, false],
])('equality: %s', (_, a, b, same) => {
  expect(equal(a, b)).toBe(same);
  expect(equal(b, a)).toBe(same);
});
