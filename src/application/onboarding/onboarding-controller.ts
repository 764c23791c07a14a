/** Leads a new user through the introduction, and keeps where they are in it. */
import {
  DONE_PROGRESS,
  hasOsPermissions,
  isPermissionSettled,
  NO_OS_PERMISSIONS,
  nextOnboardingStep,
  type OnboardingProgress,
  type OnboardingStep,
  type OsPermissions,
  onboardingSteps,
  PERMISSION_KEYS,
  type PermissionKey,
  previousOnboardingStep,
  resumeOnboardingStep,
} from '../../domain/onboarding/onboarding.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { UiState } from '../app/ui-state.ts';
import { NOTHING_ASKED, type OnboardingState } from './onboarding-state.ts';

export type OnboardingDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'toasts' | 'flushSettings' | 'newChat'
>;

/** Macs open the page of their settings by themselves when they are asked for these. */
const ASKED_IN_SETTINGS: readonly PermissionKey[] = ['accessibility', 'screen'];

export class OnboardingController {
  readonly #core: OnboardingDeps;
  #disposed = false;
  /** Questions about the permissions are numbered: an old answer never replaces a newer one. */
  #lastQuestion = 0;
  #lastAnswered = 0;

  constructor(core: OnboardingDeps) {
    this.#core = core;
  }

  /** Shows the introduction to whoever hasn't finished it, where they left it. */
  async start(): Promise<void> {
    if (this.#disposed) return;
    const progress = await this.#port.load().catch(() => DONE_PROGRESS);
    if (this.#disposed || progress.done) return;
    const permissions = await this.#readPermissions(NO_OS_PERMISSIONS);
    if (this.#disposed) return;
    const step = resumeOnboardingStep(progress, permissions);
    this.#show(step, { progress: { ...progress, step }, permissions, ...NOTHING_ASKED });
    if (step !== progress.step) this.#save();
  }

  goOnboarding(step: OnboardingStep): void {
    this.#change({ done: false, step }, { onboarding: step });
  }

  nextOnboarding(): void {
    this.#move(nextOnboardingStep);
  }

  previousOnboarding(): void {
    this.#move(previousOnboardingStep);
  }

  skipPermission(key: PermissionKey): void {
    const step = nextOnboardingStep(key, this.#withPermissions);
    const skipped = withKey(this.#state.progress.skipped, key);
    this.#change({ step, skipped }, { onboarding: step });
  }

  skipPermissions(): void {
    const { permissions, progress } = this.#state;
    const open = PERMISSION_KEYS.filter(key => !isPermissionSettled(key, permissions, progress));
    const skipped = open.reduce(withKey, progress.skipped);
    this.#change({ step: 'ready', skipped }, { onboarding: 'ready' });
  }

  async requestOsPermission(key: PermissionKey): Promise<void> {
    const { requesting, asked, opened } = this.#state;
    if (this.#disposed || requesting !== null) return;
    this.#patch({
      requesting: key,
      asked: withKey(asked, key),
      opened: ASKED_IN_SETTINGS.includes(key) ? withKey(opened, key) : opened,
    });
    try {
      await this.#ask(() => this.#port.request(key));
    } catch (error) {
      if (!this.#disposed) this.#core.toasts.report(error);
    }
    if (!this.#disposed) this.#patch({ requesting: null });
  }

  async openOsSettings(key: PermissionKey): Promise<void> {
    if (this.#disposed) return;
    this.#patch({ opened: withKey(this.#state.opened, key) });
    await this.#core.toasts.guarded(this.#port.openSettings(key), undefined);
  }

  /** The user says that it worked, where the system doesn't tell. */
  confirmOsPermission(key: PermissionKey): void {
    this.#change({ confirmed: withKey(this.#state.progress.confirmed, key) });
  }

  async refreshOsPermissions(): Promise<void> {
    if (this.#disposed) return;
    await this.#ask(() => this.#port.permissions()).catch(() => {});
  }

  /** Some permissions count only after a new start, which goes on at this step. */
  async relaunchForPermissions(): Promise<void> {
    if (this.#disposed) return;
    await this.#core.toasts.guarded(this.#relaunch(), undefined);
  }

  finishOnboarding(): void {
    if (this.#disposed) return;
    this.#change({ done: true, step: null }, { onboarding: null });
    this.#core.newChat();
  }

  /** Once more, from the settings. */
  async restartOnboarding(step: OnboardingStep = 'welcome'): Promise<void> {
    if (this.#disposed) return;
    const permissions = await this.#readPermissions(NO_OS_PERMISSIONS);
    if (this.#disposed) return;
    const steps = onboardingSteps(hasOsPermissions(permissions));
    const first = steps.includes(step) ? step : 'welcome';
    const { confirmed } = this.#state.progress;
    const progress: OnboardingProgress = { done: false, step: first, skipped: [], confirmed };
    this.#show(first, { progress, permissions, ...NOTHING_ASKED }, { settingsOpen: false });
    this.#save();
  }

  dispose(): void {
    this.#disposed = true;
  }

  get #port() {
    return this.#core.ports.onboarding;
  }

  get #state(): OnboardingState {
    return this.#core.store.get().onboarding;
  }

  get #withPermissions(): boolean {
    return hasOsPermissions(this.#state.permissions);
  }

  #move(neighbour: typeof nextOnboardingStep): void {
    const step = this.#core.store.get().ui.onboarding;
    if (step !== null) this.goOnboarding(neighbour(step, this.#withPermissions));
  }

  #readPermissions(fallback: OsPermissions): Promise<OsPermissions> {
    return this.#port.permissions().catch(() => fallback);
  }

  async #ask(question: () => Promise<OsPermissions>): Promise<void> {
    const number = ++this.#lastQuestion;
    const permissions = await question();
    if (this.#disposed || number < this.#lastAnswered) return;
    this.#lastAnswered = number;
    this.#patch({ permissions });
  }

  async #relaunch(): Promise<void> {
    await this.#core.flushSettings();
    await this.#port.save(this.#state.progress);
    await this.#port.relaunch();
    if (this.#disposed) return;
    // It goes on here only where nothing restarts.
    const permissions = await this.#readPermissions(this.#state.permissions);
    if (this.#disposed) return;
    this.#patch({ permissions, ...NOTHING_ASKED });
    this.goOnboarding(resumeOnboardingStep(this.#state.progress, permissions));
  }

  #patch(change: Partial<OnboardingState>): void {
    this.#core.store.patch(({ onboarding }) => ({ onboarding: { ...onboarding, ...change } }));
  }

  #show(step: OnboardingStep, state: OnboardingState, change: Partial<UiState> = {}): void {
    this.#core.store.patch(({ ui }) => ({
      onboarding: state,
      ui: { ...ui, ...change, onboarding: step },
    }));
  }

  #change(progress: Partial<OnboardingProgress>, change: Partial<UiState> = {}): void {
    if (this.#disposed) return;
    this.#core.store.patch(({ onboarding, ui }) => ({
      onboarding: { ...onboarding, progress: { ...onboarding.progress, ...progress } },
      ui: { ...ui, ...change },
    }));
    this.#save();
  }

  /** What can't be stored is shown anyway: the next start begins a little earlier then. */
  #save(): void {
    this.#port.save(this.#state.progress).catch(() => {});
  }
}

function withKey(keys: readonly PermissionKey[], key: PermissionKey): readonly PermissionKey[] {
  return keys.includes(key) ? keys : [...keys, key];
}
