import { expect, test } from 'vitest';
import { joinCommandLine, splitCommandLine } from './command-lines.ts';

test.each([
  [`run  "two words" ''`, ['run', 'two words', '']],
  [`a'b c'"d" "it's"`, ['ab cd', "it's"]],
  [` open 'to the end `, ['open', 'to the end ']],
  ['  ', []],
])('%s is split into words', (line, words) => {
  expect(splitCommandLine(line)).toEqual(words);
});

test('words that were joined are split into the same ones', () => {
  const words = ['run', '', "it's", 'two words', '"quoted"', '$FILE'];
  expect(splitCommandLine(joinCommandLine(words))).toEqual(words);
});
