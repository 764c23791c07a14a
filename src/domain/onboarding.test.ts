import { expect, test } from 'vitest';
import { NEW_PROGRESS, normalizeProgress } from './onboarding.ts';

test('of a stored record only what is known counts, each permission once', () => {
  const stored = { done: 'yes', step: 'ready', skipped: ['screen', 'x', 'screen'], confirmed: 1 };
  expect(normalizeProgress(stored)).toEqual({
    done: false,
    step: 'ready',
    skipped: ['screen'],
    confirmed: [],
  });
  expect(normalizeProgress({ step: 'gone' })).toEqual(NEW_PROGRESS);
  expect(normalizeProgress('done')).toBeNull();
  expect(normalizeProgress(null)).toBeNull();
});
