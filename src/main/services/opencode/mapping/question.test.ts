import { expect, test } from 'vitest';
import { mapQuestion, questionOptionAnswers } from './question.ts';

const long = 'a'.repeat(200);

test('a card shows the questions that can be answered, within what a card holds', () => {
  const options = Array.from({ length: 14 }, (_, index) => ({ label: `Option ${index}` }));
  const questions = [
    { question: ' ' },
    'no question',
    { question: 'Which?', options: [{ label: ' ' }, 'no option', ...options], custom: false },
    { question: 'b'.repeat(5000), header: 7 },
  ];
  const card = mapQuestion({ id: 'que', sessionID: 'ses', questions }, 5, 'Reviewer');
  expect(card).toMatchObject({ id: 'que', askedAt: 5, subagent: 'Reviewer', answers: null });
  expect(card.questions).toEqual([
    {
      header: '',
      question: 'Which?',
      options: options.slice(0, 12).map(({ label }) => ({ label, description: '' })),
      multiple: false,
      custom: false,
    },
    { header: '', question: 'b'.repeat(4000), options: [], multiple: false, custom: true },
  ]);
});

test('the engine gets its own labels back, each answer at the question it belongs to', () => {
  const questions = [
    { question: 'First?', options: [{ label: `${long} and more` }, { label: 'Other' }] },
    { question: '' },
    { question: 'Last?', options: [{ label: ' Yes ' }] },
  ];
  const answers = [[long, 'my own words'], ['Yes']];
  expect(questionOptionAnswers(questions, answers)).toEqual([
    [`${long} and more`, 'my own words'],
    [],
    [' Yes '],
  ]);
});

test('an answer that fits two options is refused', () => {
  const options = [{ label: `${long}1` }, { label: `${long}2` }];
  expect(() => questionOptionAnswers([{ question: 'Which?', options }], [[long]])).toThrow(
    'question-option-ambiguous',
  );
});
