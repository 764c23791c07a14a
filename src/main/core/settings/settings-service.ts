/** What every service of the main process reads the user's settings through. */
import type { OnboardingProgress } from '../../../domain/onboarding/onboarding.ts';
import type { Preferences, SettingsDocument } from '../../../domain/settings/settings-document.ts';

/** The one document of this process. Its fields change only inside a queued action. */
export type LiveSettings = { -readonly [Key in keyof SettingsDocument]: SettingsDocument[Key] };

export interface SettingsService {
  /** Read its fields where they are needed and keep no copy: every change shows at once. */
  readonly doc: LiveSettings;
  language(): Preferences['language'];
  preferences(): Preferences;
  /** How far the user got with the first steps. */
  onboardingLoad(): OnboardingProgress;
  /** Runs the action when every earlier one has ended; whoever changes the settings does it here. */
  queued<T>(action: () => T | PromiseLike<T>): Promise<T>;
  /** Stores the snapshot, or the live document as it is now. Only inside a queued action. */
  write(snapshot?: SettingsDocument): void;
  /** Stores the fields, and only then lets the live document show them. Only inside a queued action. */
  change(fields: SettingsDocument): void;
  /** Told after every save, as long as the application runs. */
  onPreferences(listener: (preferences: Preferences) => void): void;
  /** Lets theme, login item and listeners follow the document. */
  applyPreferences(): void;
  /** Development only: notifications make no sound. */
  readonly quietNotifications: boolean;
}
