import { expect, test } from 'vitest';
import { questionAnswers } from './chats.ts';
import { IpcValidationError } from './ipc-validate.ts';

test('answers lose the blanks around them', () => {
  expect(questionAnswers([[' yes ', 'no'], ['1']])).toStrictEqual([['yes', 'no'], ['1']]);
});

test.each([
  ['answers', []],
  ['answers', Array(21).fill(['yes'])],
  ['answer', [['yes'], []]],
  ['answer', [Array(21).fill('yes')]],
  ['answer', [['yes', ' ']]],
  ['answer must be a string ≤ 4000', [['a'.repeat(4001)]]],
])('refuses with "%s": %#', (reason, answers) => {
  expect(() => questionAnswers(answers)).toThrow(new IpcValidationError(reason));
});
