import { expect, test } from 'vitest';
import { optionViews, splitQuestion } from './question-text.ts';

test('the recommended options come first, without their mark', () => {
  const labels = [
    'Keep',
    'Move （Рекомендуется]',
    '(recommended)',
    'Copy [ RECOMMENDED ) ',
    'a (b)',
  ];
  const options = labels.map(label => ({ label, description: '' }));
  expect(optionViews({ options }).map(({ label, value }) => [label, value])).toEqual([
    ['Move', 'Move （Рекомендуется]'],
    ['(recommended)', '(recommended)'],
    ['Copy', 'Copy [ RECOMMENDED ) '],
    ['Keep', 'Keep'],
    ['a (b)', 'a (b)'],
  ]);
});

test.each([
  [' Which one? ', '', 'Which one?'],
  [
    'I found v1.2 and v2. Both work.\n\nWhich one?',
    'I found v1.2 and v2. Both work.',
    'Which one?',
  ],
  ['Sure? Really? Sure?', 'Sure? Really?', 'Sure?'],
  ['Which one? Tell me.', '', 'Which one? Tell me.'],
])('%j asks at its end', (text, context, ask) => {
  expect(splitQuestion(text)).toEqual({ context, ask });
});
