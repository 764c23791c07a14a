import { expect, test } from 'vitest';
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
  const started = performance.now();
  redactPatterns(text);
  // Time that grew with the square of the length would be many seconds.
  expect(performance.now() - started).toBeLessThan(2000);
});
