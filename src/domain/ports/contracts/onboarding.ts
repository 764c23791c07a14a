import type {
  OnboardingProgress,
  OsPermissions,
  PermissionKey,
} from '../../onboarding/onboarding.ts';

export interface OnboardingContract {
  load(): OnboardingProgress;
  save(progress: OnboardingProgress): void;
  permissions(): OsPermissions;
  /** Has the system ask the user; answers how things stand then. */
  request(key: PermissionKey): OsPermissions;
  /** Opens the page of the system's settings where the permission is given. */
  openSettings(key: PermissionKey): void;
  relaunch(): void;
}
