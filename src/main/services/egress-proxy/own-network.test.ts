import { expect, test } from 'vitest';
import { isInOwnNetwork } from './own-network.ts';

const own = ['192.0.2.7', '2001:db8:1:2::7', 'fe80::1%eth0'].map(address => ({ address }));

test.each([
  ['192.0.2.7', true],
  ['192.0.2.8', false],
  ['2001:db8:1:2::7', true],
  ['[2001:DB8:1:2:ffff::1]', true],
  ['2001:db8:1:3::7', false],
  ['example.org', false],
])('%s leads home: %s', (address, expected) => {
  expect(isInOwnNetwork(address, own)).toBe(expected);
});
