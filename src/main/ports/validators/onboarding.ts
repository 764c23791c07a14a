/** The checks of how far a new user has come through the introduction. */
import {
  ALL_STEPS,
  type OnboardingProgress,
  PERMISSION_KEYS,
  type PermissionKey,
} from '../../../domain/onboarding/onboarding.ts';
import { fail, isRecord, oneOf } from './ipc-validate.ts';

export function permissionKey(value: unknown): PermissionKey {
  return oneOf(value, PERMISSION_KEYS, 'permission key');
}

export function onboardingProgress(value: unknown): OnboardingProgress {
  if (!isRecord(value) || typeof value.done !== 'boolean') return fail('onboarding progress');
  return {
    done: value.done,
    step: value.step === null ? null : oneOf(value.step, ALL_STEPS, 'onboarding step'),
    skipped: permissionKeys(value.skipped, 'onboarding skipped'),
    confirmed: permissionKeys(value.confirmed, 'onboarding confirmed'),
  };
}

function permissionKeys(value: unknown, message: string): readonly PermissionKey[] {
  if (!Array.isArray(value) || value.length > PERMISSION_KEYS.length) return fail(message);
  return [...new Set(value.map(key => oneOf(key, PERMISSION_KEYS, message)))];
}
