import { expect, test } from 'vitest';
import { languageCode, phrasesOfDiarized, phrasesOfVerbose } from './answered-phrases.ts';

const phrase = (start: number, end: number, text: string, speaker?: string | number) => ({
  start,
  end,
  text,
  ...(speaker !== undefined && { speaker }),
});
const word = (start: number, text: string) => ({ start, end: start + 0.1, word: text });

/** What is left of an answer: who said which words, and when they began. */
function read(answer: unknown, isDiarized = false): readonly string[] {
  const phrases = isDiarized ? phrasesOfDiarized(answer) : phrasesOfVerbose(answer, 'me');
  return phrases.map(({ speaker, text, words }) => {
    const times = words.map(({ text: spoken, start }) => `${spoken}@${start}`);
    return `${speaker}: ${text} [${times.join(' ')}]`;
  });
}

test.each<[string, unknown, readonly string[]]>([
  [
    'a word between two phrases belongs to one of them',
    {
      segments: [phrase(1, 2, 'One.'), phrase(2.5, 3, 'Two.')],
      words: [word(0.94, 'Uh'), word(0.96, 'One'), word(2.4, 'and'), word(2.47, 'Two')],
    },
    ['me: One and [One@0.96 and@2.4]', 'me: Two [Two@2.47]'],
  ],
  [
    'without words of its own a phrase shares its time among them',
    {
      segments: [
        phrase(2, 4, ' Hello   there '),
        { text: 'no time' },
        'nothing',
        phrase(5, 6, ' '),
      ],
    },
    ['me: Hello   there [Hello@2 there@3]'],
  ],
  [
    'a text without phrases is one',
    { text: ' Hi you ', words: [word(3, 'Hi'), word(4, 'you'), word(-1, 'x')], duration: 9 },
    ['me: Hi you [Hi@3 you@4]'],
  ],
  ['an answer without any words has no phrase', { text: ' ', segments: [] }, []],
  ['what was not sent has no answer', null, []],
])('%s', (_, answer, expected) => expect(read(answer)).toEqual(expected));

test.each<[string, unknown, readonly string[]]>([
  [
    'speakers are counted as they come',
    {
      segments: [
        phrase(0, 1, 'A', 0),
        phrase(1, 2, 'B', 'x'),
        phrase(2, 3, 'A', 0),
        phrase(3, 4, 'C'),
      ],
    },
    ['s1: A [A@0]', 's2: B [B@1]', 's1: A [A@2]', 's3: C [C@3]'],
  ],
  [
    'words count for a phrase only where they are its text',
    {
      segments: [phrase(0, 1, 'Yes  no', 'a'), phrase(2, 3, 'Right.', 'b')],
      words: [word(0.1, 'Yes'), word(0.2, 'no'), word(2.2, 'right')],
    },
    ['s1: Yes  no [Yes@0.1 no@0.2]', 's2: Right. [Right.@2]'],
  ],
  [
    'who talks at the same time shares no words',
    {
      segments: [phrase(0, 2, 'Yes', 'a'), phrase(1, 3, 'No', 'b'), phrase(3, 4, 'So', 'a')],
      words: [word(0.5, 'Yes'), word(1.5, 'No'), word(3.5, 'So')],
    },
    ['s1: Yes [Yes@0]', 's2: No [No@1]', 's1: So [So@3.5]'],
  ],
  [
    'without any speaker all of it is said by one',
    { segments: [phrase(0, 1, 'Yes.')], words: [word(0.5, 'Yes')] },
    ['s1: Yes [Yes@0.5]'],
  ],
])('where speakers are told apart, %s', (_, answer, expected) => {
  expect(read(answer, true)).toEqual(expected);
});

test('a language is a code or an English name', () => {
  const names = [' Russian', 'EN', 'rus', 'klingon'];
  expect(names.map(languageCode)).toEqual(['ru', 'en', null, null]);
});
