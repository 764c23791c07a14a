import { expect, test } from 'vitest';
import { IpcValidationError } from './ipc-validate.ts';
import { onboardingProgress } from './onboarding.ts';

const progress = { done: false, step: 'tasks', skipped: ['screen'], confirmed: [] };

test('keeps the progress once, without what it does not know', () => {
  const given = { ...progress, skipped: ['screen', 'screen'], seen: 1 };
  expect(onboardingProgress(given)).toStrictEqual(progress);
  expect(onboardingProgress({ ...progress, step: null }).step).toBeNull();
});

test.each([
  ['onboarding progress', { ...progress, done: 1 }],
  ['onboarding step', { ...progress, step: undefined }],
  ['onboarding skipped', { ...progress, skipped: Array(5).fill('screen') }],
  ['onboarding confirmed', { ...progress, confirmed: ['camera'] }],
])('refuses with "%s"', (reason, value) => {
  expect(() => onboardingProgress(value)).toThrow(new IpcValidationError(reason));
});
