import { expect, test } from 'vitest';
import { sendableMessage } from './message-limits.ts';

test.each([
  [' \n', 0, false],
  [' \n', 1, true],
  ['a', 32, true],
  ['a', 33, false],
  ['a'.repeat(200_000), 0, true],
  ['a'.repeat(200_001), 1, false],
])('a message needs words or files, and not too many of either: %#', (text, files, sendable) => {
  expect(sendableMessage(text, files)).toBe(sendable);
});
