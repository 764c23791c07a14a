import { expect, test } from 'vitest';
import { networkDomain } from './network-domain.ts';

test.each([
  [' *.Example.COM. ', '*.example.com'],
  ['example.com:8443', 'example.com:8443'],
  ['[::1]', '[::1]'],
  ['::1', '::1'],
  ['10.0.0.1', '10.0.0.1'],
  ['example.com:99999', null],
  ['a b.com', null],
  ['a.com/b', null],
  ['me@a.com', null],
  ['*', null],
  ['*.*.com', null],
  ['', null],
  [`${'a'.repeat(253)}.`, null],
])('%j is kept as %j', (text, domain) => {
  expect(networkDomain(text)).toBe(domain);
});
