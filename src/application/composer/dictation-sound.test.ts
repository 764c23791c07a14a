import { expect, test } from 'vitest';
import { appendDictation } from './dictation-sound.ts';

test.each([
  ['', ' bread  and\ntea ', 'bread and tea'],
  ['Buy', 'bread', 'Buy bread'],
  ['Buy:\n', 'bread', 'Buy:\nbread'],
  ['Buy ', '  ', 'Buy '],
])('%j goes on with %j as %j', (before, words, text) => {
  expect(appendDictation(before, words)).toBe(text);
});
