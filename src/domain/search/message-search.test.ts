import { expect, test } from 'vitest';
import { snippetOf } from './message-search.ts';

const FAR = '.'.repeat(200);
const SIDE = '.'.repeat(60);

test.each([
  ['a hit in the middle', `${FAR}Hit${FAR}`, 'hit', `…${SIDE}Hit${SIDE}…`],
  ['a hit near the start', `0123456789Hit${FAR}`, 'HIT', `0123456789Hit${SIDE}…`],
  ['a hit at the end', `${FAR}Hit`, 'hit', `…${SIDE}Hit`],
  ['no hit', FAR, 'hit', SIDE + SIDE],
  ['what would mean something in a pattern', `${FAR}(50%)${FAR}`, '(50%)', `…${SIDE}(50%)${SIDE}…`],
  [
    'letters that are longer in lower case',
    `${'İ'.repeat(200)}Hit`,
    'hit',
    `…${'İ'.repeat(60)}Hit`,
  ],
  [
    'characters that take two places',
    `${FAR}👍.${SIDE.slice(2)}hit${SIDE.slice(1)}👍.`,
    'hit',
    `…👍.${SIDE.slice(2)}hit${SIDE.slice(1)}…`,
  ],
])('the snippet of %s', (_, text, query, snippet) => {
  expect(snippetOf(text, query)).toBe(snippet);
});
