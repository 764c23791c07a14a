import { expect, test } from 'vitest';
import { callLanguage, pickRecognizer, smoothLanguages } from './languages.ts';
import { tokensToWords } from './transcript-words.ts';

test.each([
  [
    'the marks of a sentence',
    ['▁Hello', ',', '▁world', '!'],
    [0, 0.3, 0.4, 0.8],
    ['Hello, 10-10.4', 'world! 10.4-11'],
  ],
  [
    'blanks in place of marks',
    [' При', 'вет', ' ты'],
    [0, 0.1, 0.5],
    ['Привет 10-10.5', 'ты 10.5-11'],
  ],
  ['brackets', ['▁(', 'hi', ')'], [0.2, 0.3, 0.4], ['(hi) 10.2-11']],
  ['a mark of its own', ['▁a', '▁', ',', 'b'], [0, 0, 0, 0.5], ['a, 10-10.5', 'b 10.5-11']],
  [
    'what was not understood',
    ['▁a', '<unk>', '▁b', '▁c'],
    [],
    ['a 10-10.5', 'b 10.5-10.75', 'c 10.75-11'],
  ],
  [
    'times out of order',
    ['▁a', '▁b', '▁c'],
    [0.5, 0.2, 9],
    ['a 10.5-10.5', 'b 10.5-11', 'c 11-11'],
  ],
])('makes words of tokens with %s', (_, tokens, timestamps, words) => {
  const made = tokensToWords(tokens, timestamps, 10, 11);
  expect(made.map(({ text, start, end }) => `${text} ${start}-${end}`)).toEqual(words);
});

test('gives a short phrase the language that its speaker uses nearby', () => {
  const phrase = (speaker: string, start: number, end: number, language: string | null) => ({
    speaker,
    start,
    end,
    language,
  });
  const phrases = [
    phrase('s1', 0, 3, 'en'),
    phrase('s2', 4.9, 7, 'de'),
    phrase('s1', 5, 5.9, null),
    phrase('s1', 6.9, 12, 'ru'),
    phrase('s3', 12, 12.5, null),
  ];
  const languages = smoothLanguages(phrases).map(({ language }) => language);
  expect(languages).toEqual(['en', 'de', 'ru', 'ru', null]);
  expect(callLanguage(phrases)).toBe('ru');
});

test.each([
  ['ru-RU', 'gigaam'],
  ['Russian', 'gigaam'],
  ['rum', 'parakeet'],
  [null, 'parakeet'],
])('reads %s with %s', (language, recognizer) => {
  expect(pickRecognizer(language)).toBe(recognizer);
});
