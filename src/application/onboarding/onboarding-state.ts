/** What a window knows of the introduction, and what it shows of a permission. */
import {
  DONE_PROGRESS,
  isPermissionSettled,
  NO_OS_PERMISSIONS,
  type OnboardingProgress,
  type OsPermissions,
  type PermissionKey,
} from '../../domain/onboarding/onboarding.ts';

export interface OnboardingState {
  readonly progress: OnboardingProgress;
  readonly permissions: OsPermissions;
  /** Permissions that the system was told to ask for, since the introduction was opened. */
  readonly asked: readonly PermissionKey[];
  /** Permissions whose page of the system's settings was opened since then. */
  readonly opened: readonly PermissionKey[];
  /** What the system is asking the user now. */
  readonly requesting: PermissionKey | null;
}

/** Of one pass through the introduction; the next one begins without them. */
export const NOTHING_ASKED = { asked: [], opened: [], requesting: null } as const;

export const INITIAL_ONBOARDING: OnboardingState = {
  progress: DONE_PROGRESS,
  permissions: NO_OS_PERMISSIONS,
  ...NOTHING_ASKED,
};

export type PermissionStepStatus =
  | 'granted'
  /** The system is asking. */
  | 'prompt'
  /** The user is on the way to a switch in the system's settings. */
  | 'waiting'
  /** Only the user can tell whether it worked. */
  | 'confirm'
  | 'denied'
  | 'idle';

export function onboardingPermissionStatus(
  key: PermissionKey,
  state: OnboardingState,
): PermissionStepStatus {
  if (isPermissionSettled(key, state.permissions, state.progress)) return 'granted';
  if (state.requesting === key) return 'prompt';
  const denied = state.permissions[key] === 'denied';
  const asked = state.asked.includes(key);
  const opened = state.opened.includes(key);
  // Its settings don't ask anew, and what they were set to is only known from a new probe.
  if (key === 'automation' && opened) return 'waiting';
  if (denied) return 'denied';
  if (opened) return 'waiting';
  if (!asked || key === 'automation') return 'idle';
  return key === 'notifications' ? 'confirm' : 'waiting';
}
