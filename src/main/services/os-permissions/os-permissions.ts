/**
 * What macOS lets the application do for the agent: tell, drive other programs, click, and see. Other
 * systems have no such permissions.
 */
import {
  NO_OS_PERMISSIONS,
  type OsPermissions,
  type PermissionKey,
} from '../../../domain/onboarding/onboarding.ts';
import type { HostPermissions } from '../../../domain/sandbox/sandbox-state.ts';

/** The system's question is answered meanwhile. */
const AUTOMATION_ASK_TIMEOUT_MS = 120_000;
const AUTOMATION_PROBE_TIMEOUT_MS = 10_000;
const AUTOMATION_PROBE = [
  '-e',
  'tell application "System Events" to get name of first process',
] as const;

const SETTINGS = 'x-apple.systempreferences:com.apple.preference';
const SETTINGS_PANES: Readonly<Record<PermissionKey, string>> = {
  notifications: `${SETTINGS}.notifications`,
  automation: `${SETTINGS}.security?Privacy_Automation`,
  accessibility: `${SETTINGS}.security?Privacy_Accessibility`,
  screen: `${SETTINGS}.security?Privacy_ScreenCapture`,
};
const REFUSED = /-1743|not authori[sz]ed|not allowed/i;

export interface OsPermissionsOptions {
  readonly platform: 'darwin' | 'win32' | 'linux';
  /** With `prompt` the system also asks the user. */
  readonly isTrustedAccessibilityClient: (prompt: boolean) => Promise<boolean>;
  readonly getMediaAccessStatus: (media: 'screen') => Promise<string>;
  /** Has the system ask whether the screen may be seen. */
  readonly requestScreenCapture: () => Promise<void>;
  /** Null when it was shown or nobody can tell; else why it was refused. */
  readonly showNotification: () => Promise<unknown>;
  readonly openExternal: (address: string) => Promise<void>;
  readonly osascript: (
    words: readonly string[],
    limit: number,
  ) => Promise<{ readonly code: number | null; readonly complaints: string }>;
  /** Whether the user was ever asked: until then even a look would open the system's question. */
  readonly automationAsked: () => boolean;
  readonly markAutomationAsked: () => void;
  /** Of an installed application. */
  readonly bundleId: string | undefined;
  readonly log: (text: string) => void;
}

export class OsPermissionsService {
  readonly #options: OsPermissionsOptions;
  #notificationsRefused = false;

  constructor(options: OsPermissionsOptions) {
    this.#options = options;
  }

  /** Asks the user nothing. */
  async status(): Promise<OsPermissions> {
    const { platform, isTrustedAccessibilityClient, getMediaAccessStatus } = this.#options;
    if (platform !== 'darwin') return NO_OS_PERMISSIONS;
    const [automation, trusted, screen] = await Promise.all([
      this.#automation(),
      isTrustedAccessibilityClient(false),
      getMediaAccessStatus('screen'),
    ]);
    return {
      notifications: this.#notificationsRefused ? 'denied' : 'unknown',
      automation,
      accessibility: trusted ? 'granted' : 'not-determined',
      screen: screenStatus(screen),
    };
  }

  /** What control of this computer needs; for macOS only. */
  async hostPermissions(): Promise<HostPermissions> {
    const [screen, trusted] = await Promise.all([
      this.#options.getMediaAccessStatus('screen'),
      this.#options.isTrustedAccessibilityClient(false),
    ]);
    return {
      screenRecording: screen === 'granted' ? 'granted' : 'missing',
      accessibility: trusted ? 'granted' : 'missing',
    };
  }

  async request(key: PermissionKey): Promise<OsPermissions> {
    if (this.#options.platform === 'darwin') await this.#ask(key);
    return this.status();
  }

  async openSettings(key: PermissionKey): Promise<void> {
    const { platform, bundleId, openExternal } = this.#options;
    if (platform !== 'darwin') return;
    const own = key === 'notifications' && bundleId ? `?id=${encodeURIComponent(bundleId)}` : '';
    await openExternal(SETTINGS_PANES[key] + own);
  }

  async #ask(key: PermissionKey): Promise<void> {
    const options = this.#options;
    switch (key) {
      case 'notifications': {
        const refusal = await options.showNotification();
        this.#notificationsRefused = refusal !== null;
        if (refusal !== null) options.log(`notification refused: ${refusal}`);
        return;
      }
      case 'automation':
        options.markAutomationAsked();
        await this.#probe(AUTOMATION_ASK_TIMEOUT_MS);
        return;
      case 'accessibility':
        if (!(await options.isTrustedAccessibilityClient(true))) await this.openSettings(key);
        return;
      case 'screen':
        await options.requestScreenCapture().catch(error => {
          options.log(`screen capture request: ${error}`);
        });
        if ((await options.getMediaAccessStatus('screen')) !== 'granted') {
          await this.openSettings(key);
        }
    }
  }

  async #automation(): Promise<string> {
    if (!this.#options.automationAsked()) return 'not-determined';
    const { code, complaints } = await this.#probe(AUTOMATION_PROBE_TIMEOUT_MS);
    if (code === 0) return 'granted';
    return REFUSED.test(complaints) ? 'denied' : 'not-determined';
  }

  /** One that can't run or takes too long tells nothing. */
  async #probe(limit: number) {
    return this.#options
      .osascript(AUTOMATION_PROBE, limit)
      .catch((error: unknown) => ({ code: null, complaints: String(error) }));
  }
}

function screenStatus(status: string): string {
  if (status === 'granted') return 'granted';
  return status === 'denied' || status === 'restricted' ? 'denied' : 'not-determined';
}
