import { expect, test } from 'vitest';
import { makeTranslator } from '../texts/translator.ts';
import { contextMeter, costLabel } from './chat-spending.ts';

const t = makeTranslator('en', 'linux');

test.each([
  [80, 100, 0.8, true, 'Context: 80% (80 of 100)'],
  [79, 100, 0.79, false, 'Context: 79% (79 of 100)'],
  [300, 200, 1, true, 'Context: 100% (300 of 200)'],
  [10, 0, null, false, 'Model context'],
  [null, 100, null, false, 'Model context'],
])('%j tokens of %i fill %j of the context', (used, limit, share, nearlyFull, label) => {
  expect(contextMeter(used, limit, t)).toEqual({ share, nearlyFull, label });
});

test('a cost that may still grow says so', () => {
  expect(costLabel({ cost: 1.005, costPending: true }, t)).toEqual({
    value: '≥ 1.01 ₽',
    label: 'Cost: ≥ 1.01 ₽ · Pending reconciliation',
  });
});
