import { expect, test } from 'vitest';
import { textQueryRegExp } from './text-query.ts';

const plain = { regexp: false, wholeWord: false, caseSensitive: false };

test.each([
  ['a plain text', { text: 'A.b' }, 'a.b axb', ['a.b']],
  ['letter case', { text: 'Дом', caseSensitive: true }, 'дом Дом', ['Дом']],
  ['lines', { text: '^b$', regexp: true }, 'a\nb\n', ['b']],
  ['a whole word', { text: 'a.b', wholeWord: true }, 'xa.b a.b', ['a.b']],
  ['a whole Russian word', { text: 'дом', wholeWord: true }, 'домик дом', ['дом']],
  ['whole words of a choice', { text: 'a|b', regexp: true, wholeWord: true }, 'ab b', ['b']],
])('finds %s', (_, query, text, found) => {
  const pattern = textQueryRegExp({ ...plain, ...query });
  expect(pattern && text.match(pattern)).toEqual(found);
});

test.each(['', '(', 'a)(b'])('"%s" is no search', text => {
  expect(textQueryRegExp({ text, regexp: true, wholeWord: true, caseSensitive: true })).toBeNull();
});
