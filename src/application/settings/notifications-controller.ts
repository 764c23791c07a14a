/** Whether the browser of a web client tells of tasks. */
import type { ControllerDeps } from '../app/controller-deps.ts';

export type BrowserPermission = 'unsupported' | 'default' | 'granted' | 'denied';

/** The browser's own switch. It holds for this browser only, whatever the settings say. */
export interface BrowserNotifications {
  enabled(): boolean;
  setEnabled(on: boolean): void;
  requestPermission(permission: BrowserPermission): Promise<BrowserPermission>;
  subscribe(listener: (permission: BrowserPermission) => void): () => void;
}

export interface BrowserNotificationState {
  readonly enabled: boolean;
  readonly permission: BrowserPermission;
}

export class NotificationsController {
  readonly #core: Pick<ControllerDeps, 'patchSettings' | 'toasts'>;
  readonly #browser: BrowserNotifications | undefined;

  constructor(
    core: Pick<ControllerDeps, 'patchSettings' | 'toasts'>,
    browser: BrowserNotifications | undefined,
  ) {
    this.#core = core;
    this.#browser = browser;
  }

  /** The listener hears how things stand as soon as that is known, then each change. */
  subscribeBrowser(listener: (state: BrowserNotificationState) => void): () => void {
    const browser = this.#browser;
    if (!browser) return () => {};
    return browser.subscribe(permission => listener({ enabled: browser.enabled(), permission }));
  }

  /** Null when nothing came of it. */
  async setBrowserEnabled(
    enable: boolean,
    permission: BrowserPermission,
  ): Promise<BrowserNotificationState | null> {
    const browser = this.#browser;
    if (!browser || permission === 'unsupported') return null;
    try {
      if (!enable) {
        browser.setEnabled(false);
        return { enabled: false, permission };
      }
      const given =
        permission === 'default' ? await browser.requestPermission(permission) : permission;
      if (given === 'granted') {
        browser.setEnabled(true);
        this.#core.patchSettings({ notifications: true });
      }
      return { enabled: browser.enabled(), permission: given };
    } catch (error) {
      this.#core.toasts.report(error);
      return null;
    }
  }
}
