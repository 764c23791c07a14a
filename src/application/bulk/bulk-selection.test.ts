import { expect, test } from 'vitest';
import { rangeSelection } from './bulk-selection.ts';

test.each([
  ['b', 'd', ['b', 'c', 'd']],
  ['d', 'b', ['b', 'c', 'd']],
  [null, 'c', ['c']],
  ['gone', 'c', ['c']],
  ['a', 'gone', []],
])('a range from %s to %s', (anchor, clicked, ids) => {
  expect(rangeSelection(['a', 'b', 'c', 'd'], anchor, clicked)).toEqual(ids);
});
