import { expect, test } from 'vitest';
import { Dictionary } from './dictionary.ts';

const AFFIXES = `SET UTF-8
TRY eaоа
REP 1
REP f ph
PFX U Y 1
PFX U 0 un .
SFX S Y 2
SFX S y ies [^aeiou]y
SFX S 0 s [^y]
SFX Ж Y 1
SFX Ж а ами а
`;
const dictionary = new Dictionary(
  AFFIXES,
  '6\nhappy/U\nstory/S\nkey/U\nphone/S\nкорова/Ж\nМосква\n',
);

test.each([
  ...['happy', 'Happy', 'HAPPY', 'unhappy', 'stories', 'phones', 'корова', 'коровами', 'МОСКВА'],
])('"%s" is right', word => expect(dictionary.knows(word)).toBe(true));

test.each([...['hAppy', 'unstory', 'storys', 'happys', 'корована', 'москва', 'un']])(
  '"%s" is wrong',
  word => expect(dictionary.knows(word)).toBe(false),
);

test.each([
  ['fones', 'phones'],
  ['ahppy', 'happy'],
  ['карова', 'корова'],
  ['phonees', 'phones'],
])('for "%s" it guesses "%s"', (wrong, right) => {
  expect(dictionary.guess(wrong)).toEqual([right]);
});
