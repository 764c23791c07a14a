/** How far a new user has come through the introduction. */
export const TOUR_STEPS = [
  'welcome',
  'tasks',
  'code',
  'sandbox',
  'decisions',
  'scheduled',
  'more',
] as const;
export const PERMISSION_KEYS = ['notifications', 'automation', 'accessibility', 'screen'] as const;
export const ALL_STEPS = [
  ...TOUR_STEPS,
  'signin',
  'permissions',
  ...PERMISSION_KEYS,
  'ready',
] as const;

export type PermissionKey = (typeof PERMISSION_KEYS)[number];
export type TourStep = (typeof TOUR_STEPS)[number];
export type OnboardingStep = (typeof ALL_STEPS)[number];

export interface OnboardingProgress {
  readonly done: boolean;
  readonly step: OnboardingStep | null;
  readonly skipped: readonly PermissionKey[];
  readonly confirmed: readonly PermissionKey[];
}

export const NEW_PROGRESS: OnboardingProgress = {
  done: false,
  step: null,
  skipped: [],
  confirmed: [],
};
export const DONE_PROGRESS: OnboardingProgress = { ...NEW_PROGRESS, done: true };

/** The answer of a host whose operating system is not the user's. */
export const NO_OS_PERMISSIONS = {
  notifications: 'not-applicable',
  automation: 'not-applicable',
  accessibility: 'not-applicable',
  screen: 'not-applicable',
} as const satisfies Record<PermissionKey, string>;

function isOnboardingStep(value: unknown): value is OnboardingStep {
  return ALL_STEPS.some(step => step === value);
}

export function isTourStep(value: unknown): value is TourStep {
  return TOUR_STEPS.some(step => step === value);
}

export function isPermissionKey(value: unknown): value is PermissionKey {
  return PERMISSION_KEYS.some(key => key === value);
}

/** Reads what any version stored; null when it is no record at all. */
export function normalizeProgress(value: unknown): OnboardingProgress | null {
  if (typeof value !== 'object' || value === null) return null;
  const stored: Partial<Record<keyof OnboardingProgress, unknown>> = value;
  return {
    done: stored.done === true,
    step: isOnboardingStep(stored.step) ? stored.step : null,
    skipped: permissionKeys(stored.skipped),
    confirmed: permissionKeys(stored.confirmed),
  };
}

function permissionKeys(value: unknown): readonly PermissionKey[] {
  return Array.isArray(value) ? [...new Set(value.filter(isPermissionKey))] : [];
}

export type OnboardingStage = 'tour' | 'signin' | 'permissions' | 'ready';

/** What the computer's system says of each permission. */
export type OsPermissions = Readonly<Record<PermissionKey, string>>;

export function hasOsPermissions(permissions: OsPermissions): boolean {
  return PERMISSION_KEYS.some(key => permissions[key] !== 'not-applicable');
}

/** The steps on this computer, in their order. */
export function onboardingSteps(withPermissions: boolean): readonly OnboardingStep[] {
  return withPermissions
    ? ALL_STEPS
    : ALL_STEPS.filter(step => onboardingStage(step) !== 'permissions');
}

export function nextOnboardingStep(step: OnboardingStep, withPermissions: boolean): OnboardingStep {
  const steps = onboardingSteps(withPermissions);
  return steps[steps.indexOf(step) + 1] ?? 'ready';
}

export function previousOnboardingStep(
  step: OnboardingStep,
  withPermissions: boolean,
): OnboardingStep {
  const steps = onboardingSteps(withPermissions);
  return steps[steps.indexOf(step) - 1] ?? 'welcome';
}

/** Some systems don't tell: the user's word counts there. */
export function isPermissionSettled(
  key: PermissionKey,
  permissions: OsPermissions,
  progress: Pick<OnboardingProgress, 'confirmed'>,
): boolean {
  const status = permissions[key];
  if (status === 'unknown') return progress.confirmed.includes(key);
  return status === 'granted' || status === 'not-applicable';
}

/** Where an interrupted introduction goes on. */
export function resumeOnboardingStep(
  progress: Pick<OnboardingProgress, 'step' | 'confirmed'>,
  permissions: OsPermissions,
): OnboardingStep {
  const withPermissions = hasOsPermissions(permissions);
  let step = progress.step ?? 'welcome';
  if (!onboardingSteps(withPermissions).includes(step)) return 'ready';
  while (isPermissionKey(step) && isPermissionSettled(step, permissions, progress)) {
    step = nextOnboardingStep(step, withPermissions);
  }
  return step;
}

export function onboardingStage(step: OnboardingStep): OnboardingStage {
  if (step === 'signin' || step === 'ready') return step;
  return isTourStep(step) ? 'tour' : 'permissions';
}

export function onboardingStages(withPermissions: boolean): readonly OnboardingStage[] {
  return withPermissions ? ['tour', 'signin', 'permissions', 'ready'] : ['tour', 'signin', 'ready'];
}
