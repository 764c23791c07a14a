import type { FamilyParsers } from '../argument-parser.ts';
import { onboardingProgress, permissionKey } from '../validators/onboarding.ts';

export const ONBOARDING_ARGUMENTS = {
  load: [],
  save: [onboardingProgress],
  permissions: [],
  request: [permissionKey],
  openSettings: [permissionKey],
  relaunch: [],
} as const satisfies FamilyParsers<'onboarding'>;
