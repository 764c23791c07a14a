import { expect, test } from 'vitest';
import { balanceWarning, roundToCents } from '../../domain/account/money.ts';
import {
  formatBytes,
  formatPricePerMillion,
  formatRoubles,
  formatShortTime,
  formatTokens,
  relativeTimeText,
} from './formats.ts';
import { initialsOf } from './names.ts';
import { makeTranslator } from './translator.ts';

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
  [-0.01, 'negative'],
  [-0.004, 'below-reserve'],
  [24.99, 'below-reserve'],
  [25, null],
])('a balance of %d is %s', (available, warning) => {
  expect(balanceWarning({ available })).toBe(warning);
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
  [formatRoubles(1234.5, 'ru'), '1 234,50 ₽'],
  [formatRoubles(-1.005, 'en'), '-1.01 ₽'],
  [formatRoubles(-0.001, 'en'), '0.00 ₽'],
  [formatPricePerMillion('0.0002505', 'en'), '250.50 ₽'],
  [initialsOf(' ада  лавлейс байрон'), 'АЛ'],
  [initialsOf(''), ''],
])('%s', (text, expected) => {
  expect(plain(text)).toBe(expected);
});

const SECOND = 1000;
const HOUR = 3_600 * SECOND;

test.each([
  [-HOUR, 'just now'],
  [90 * SECOND, '2 min ago'],
  [HOUR - 20 * SECOND, '1 h ago'],
  [24 * HOUR - 1200 * SECOND, 'yesterday'],
  [48 * HOUR, '2 d ago'],
  [45 * 24 * HOUR, '1/2/2026'],
])('%d ms ago is %s', (age, text) => {
  const now = new Date(2026, 1, 16, 12).getTime();
  expect(relativeTimeText(makeTranslator('en'), now - age, now)).toBe(text);
});

test('times of today are shown as times, all others as days', () => {
  const today = new Date();
  const midnight = today.setHours(0, 1);
  expect(formatShortTime(midnight, 'ru')).toBe('00:01');
  expect(formatShortTime(midnight - 2 * 60_000, 'en')).toMatch(/^[A-Z][a-z]{2} \d+$/);
  expect(formatShortTime(null, 'en')).toBe('—');
});
