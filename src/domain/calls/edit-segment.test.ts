import { expect, test } from 'vitest';
import { editSegment } from './edit-segment.ts';

const segment = {
  id: 'seg-1',
  speaker: 'me',
  start: 10,
  end: 16,
  text: 'Hello world again',
  words: [
    { text: 'Hello', start: 10, end: 11 },
    { text: 'world', start: 11, end: 12 },
    { text: 'again', start: 14, end: 15 },
  ],
};

test.each([
  ['hello, world once again', 'hello, 10-11 world 11-12 once 12-14 again 14-15'],
  ['So  we say again!', 'So 10-11.333 we 11.333-12.667 say 12.667-14 again! 14-15'],
  ['again hello there', 'again 14-15 hello 15-15.5 there 15.5-16'],
  [' ', ''],
])('corrected to "%s", words that stay keep their times', (text, expected) => {
  const { words, ...edited } = editSegment(segment, text);
  const time = (seconds: number) => Number(seconds.toFixed(3));
  const heard = words.map(({ text: word, start, end }) => `${word} ${time(start)}-${time(end)}`);
  expect(heard.join(' ')).toBe(expected);
  expect(edited).toMatchObject({ start: 10, end: 16, text: text.trim().replace(/\s+/g, ' ') });
});

test('words without times before are spread over the whole phrase', () => {
  const { words } = editSegment({ ...segment, words: [] }, 'one two three');
  expect(words.map(({ start, end }) => [start, end])).toEqual([
    [10, 12],
    [12, 14],
    [14, 16],
  ]);
});
