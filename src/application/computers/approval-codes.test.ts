import { expect, test } from 'vitest';
import { ApprovalCodes, type CodeQuestion } from './approval-codes.ts';

test('codes are asked for one after another, and each answer is for its own question', async () => {
  const shown: (CodeQuestion | null)[] = [];
  const codes = new ApprovalCodes(question => shown.push(question));
  const [desk, lab, late] = ['desk', 'lab', 'late'].map(name => codes.ask(name));
  const answer = (code: string | null) => codes.answer(shown.at(-1)?.id ?? 0, code);
  codes.answer(2, '999999');
  answer(null);
  answer('123456');
  expect(shown.map(question => question?.computer)).toEqual(['desk', 'lab', 'late']);
  codes.dispose();
  expect(await Promise.all([desk, lab, late, codes.ask('after')])).toEqual([
    null,
    '123456',
    null,
    null,
  ]);
  expect(shown.at(-1)).toBe(null);
});
