import { expect, test } from 'vitest';
import { roundToCents } from '../../domain/money.ts';
import { formatBytes, formatShortTime, formatTokens, moneyFormat } from './formats.ts';
import { initialsOf } from './names.ts';

/** Locales separate digits with blanks that don't break. */
const plain = (text: string) => text.replace(/\s/g, ' ');

test.each([
  [1.005, 101],
  [-2.5, -250],
  [-0.001, 0],
])('%d is %d cents', (amount, cents) => {
  expect(roundToCents(amount)).toBe(cents);
});

test.each([
  [formatBytes(1023, 'ru'), '1023 Б'],
  [formatBytes(1536, 'en'), '1.5 KB'],
  [formatBytes(1024 ** 5, 'en'), '1,024 TB'],
  [formatTokens(-5, 'en'), '0'],
  [formatTokens(1234.6, 'en'), '1.2K'],
  [formatTokens(123_456, 'ru'), '123 тыс.'],
  [formatTokens(999_600, 'en'), '1M'],
  [formatTokens(1_234_567, 'ru'), '1,23 млн'],
  [moneyFormat('ru').format(1234.5), '1 234,50'],
  [initialsOf(' ада  лавлейс байрон'), 'АЛ'],
  [initialsOf(''), ''],
])('%s', (text, expected) => {
  expect(plain(text)).toBe(expected);
});

test('times of today are shown as times, all others as days', () => {
  const today = new Date();
  const midnight = today.setHours(0, 1);
  expect(formatShortTime(midnight, 'ru')).toBe('00:01');
  expect(formatShortTime(midnight - 2 * 60_000, 'en')).toMatch(/^[A-Z][a-z]{2} \d+$/);
  expect(formatShortTime(null, 'en')).toBe('—');
});
