import { expect, test } from 'vitest';
import { cpuTimeOf } from '../../../test/support/cpu-time.ts';
import { redactPatterns } from './secret-patterns.ts';

const addresses = ['a', 'a.', 'a@', 'a@a.', ':', '://', 'a://', 'a:a@', 'http://', 'http://a?'];
const secrets = [
  'eyJaaaaaaaa-',
  'token',
  'token ',
  'token=\\',
  'token="',
  'bearer ',
  '\\',
  '[redacted]',
];

test.each([...addresses, ...secrets])('a hostile text of "%s" takes no time', piece => {
  const text = piece.repeat(200_000 / piece.length);
  // Time that grew with the square of the length would be many seconds.
  expect(cpuTimeOf(() => redactPatterns(text))).toBeLessThan(2000);
});
