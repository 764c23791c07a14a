import { expect, test } from 'vitest';
import { sanitizeIds } from './connector-names.ts';

const LONG = 'x'.repeat(60);
test.each([
  [['a.b', 'a_b', 'a b'], {}, { 'a.b': 'a_b', a_b: 'a_b_2', 'a b': 'a_b_3' }],
  [['почта🙂'], {}, { 'почта🙂': '______' }],
  [[LONG, `${LONG}y`], {}, { [LONG]: 'x'.repeat(48), [`${LONG}y`]: `${'x'.repeat(46)}_2` }],
  // The permissions given to a connector that is gone must not pass to another one.
  [['a.b'], { gone: 'a_b' }, { gone: 'a_b', 'a.b': 'a_b_2' }],
])('connectors %j keep names of their own', (ids, assigned, names) => {
  expect(sanitizeIds(ids, assigned)).toEqual(names);
  expect(sanitizeIds([...ids].reverse(), names)).toEqual(names);
});
