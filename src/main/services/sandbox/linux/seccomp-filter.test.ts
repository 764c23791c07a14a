import { hash } from 'node:crypto';
import { expect, test } from 'vitest';
import { seccompFilter } from './seccomp-filter.ts';

test('the filter is the one that was tried against every call', () => {
  const filter = seccompFilter();
  expect(filter).toHaveLength(157 * 8);
  expect(hash('sha256', filter)).toBe(
    '7cbd6f0883438529b9bde82c9552491b1589b8f54c07afee90097986f4e477ef',
  );
});
