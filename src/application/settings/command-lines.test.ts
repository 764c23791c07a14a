import { expect, test } from 'vitest';
import { splitCommandLine } from './command-lines.ts';

test.each([
  [`run  "two words" ''`, ['run', 'two words', '']],
  [`a'b c'"d" "it's"`, ['ab cd', "it's"]],
  [` open 'to the end `, ['open', 'to the end ']],
  ['  ', []],
])('%s is split into words', (line, words) => {
  expect(splitCommandLine(line)).toEqual(words);
});
