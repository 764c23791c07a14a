import { expect, test } from 'vitest';
import {
  NEW_PROGRESS,
  NO_OS_PERMISSIONS,
  nextOnboardingStep,
  normalizeProgress,
  onboardingStages,
  previousOnboardingStep,
  resumeOnboardingStep,
} from './onboarding.ts';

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

test('a computer without permissions of its own goes from the tour to the sign-in to the end', () => {
  expect(nextOnboardingStep('more', false)).toBe('signin');
  expect(nextOnboardingStep('signin', false)).toBe('ready');
  expect(nextOnboardingStep('signin', true)).toBe('permissions');
  expect(nextOnboardingStep('ready', true)).toBe('ready');
  expect(previousOnboardingStep('welcome', true)).toBe('welcome');
  expect(onboardingStages(false)).toEqual(['tour', 'signin', 'ready']);
});

test('an interrupted introduction skips the permissions that are settled by then', () => {
  const permissions = {
    notifications: 'granted',
    automation: 'granted',
    accessibility: 'unknown',
    screen: 'denied',
  };
  const progress = { step: 'notifications', confirmed: ['accessibility'] } as const;
  expect(resumeOnboardingStep(progress, permissions)).toBe('screen');
  expect(resumeOnboardingStep(progress, { ...permissions, screen: 'granted' })).toBe('ready');
  expect(resumeOnboardingStep({ ...progress, confirmed: [] }, permissions)).toBe('accessibility');
  expect(resumeOnboardingStep(progress, NO_OS_PERMISSIONS)).toBe('ready');
  expect(resumeOnboardingStep(NEW_PROGRESS, permissions)).toBe('welcome');
});
