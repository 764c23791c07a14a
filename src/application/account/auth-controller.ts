/** What the user does with the account. How it stands arrives as events; this only starts things. */

import type { AuthState } from '../../domain/account/auth-state.ts';
import type { DeviceUsage, UsageRange, UsageSummary } from '../../domain/account/usage-summary.ts';
import { REGISTER_URL } from '../../shared/build-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { UiState } from '../app/ui-state.ts';
import { openExternalUrl } from '../ports/external-links.ts';

/** How long leaving a web client waits for the computer that it shows. */
export const SIGN_OUT_WAIT_MS = 3000;

/** The sign-in of a web client belongs to the host that serves it. */
export interface WebSession {
  /** Leaves the page for the host's own. */
  signIn(): Promise<void> | void;
  signOut(): Promise<void>;
}

export type AuthDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'shell' | 'toasts' | 'patchSettings'
>;

/** Whatever was open belongs to the account that left. */
const SIGNED_OUT_UI = {
  onboarding: null,
  view: 'task',
  projectPath: null,
  settingsOpen: false,
  composerPopover: null,
  workspaceOpen: false,
  workspaceExpanded: false,
  activity: null,
  openFiles: {},
  fileRequest: null,
  filePreview: null,
  browserRequest: null,
  undo: null,
} as const satisfies Partial<UiState>;

export class AuthController {
  readonly #core: AuthDeps;
  readonly #webSession: WebSession | null;
  /** Grows with every action: what an earlier one still had to do is left undone. */
  #revision = 0;

  constructor(core: AuthDeps, webSession: WebSession | null = null) {
    this.#core = core;
    this.#webSession = webSession;
  }

  async signIn(routerUrl: string): Promise<void> {
    this.#revision++;
    if (this.#webSession) return this.#webSession.signIn();
    const { ports, toasts, patchSettings } = this.#core;
    patchSettings({ routerUrl });
    await toasts.guarded(ports.auth.signIn(routerUrl), undefined);
  }

  /** Signs in with another router, or once more with the same. */
  async reauthenticate(routerUrl: string): Promise<void> {
    const isNewest = this.#begin();
    if (this.#isNow('signed-in')) {
      try {
        await this.#core.ports.auth.signOut();
      } catch (error) {
        if (!isNewest()) return;
        if (!this.#isNow('signed-out')) throw error;
        this.#core.toasts.report(error);
      }
    }
    if (isNewest()) await this.signIn(routerUrl);
  }

  async cancelSignIn(): Promise<void> {
    this.#revision++;
    await this.#shown(this.#core.ports.auth.cancelSignIn());
  }

  /** Opens the page of the waiting sign-in once more. */
  async reopenBrowser(): Promise<void> {
    const { ports, toasts } = this.#core;
    await ports.auth.reopenBrowser().catch(() => toasts.toastKey('error.openExternal', 'error'));
  }

  async signOut(): Promise<void> {
    const isNewest = this.#begin();
    const signedOut = this.#core.ports.auth.signOut();
    const left = this.#webSession
      ? await this.#leaveHost(this.#webSession, signedOut, isNewest)
      : await this.#leaveAccount(signedOut);
    if (left && isNewest()) this.#clearScreen();
  }

  /** A page of the account's site. */
  openCabinet(path = ''): Promise<boolean> {
    const site = this.#core.store.get().settings.routerUrl.replace(/\/+$/, '');
    return openExternalUrl(this.#core, `${site}/${path}`);
  }

  openRegistration(): Promise<boolean> {
    return openExternalUrl(this.#core, REGISTER_URL);
  }

  topUp(): Promise<boolean> {
    return this.openCabinet('#billing');
  }

  refreshBalance(): Promise<void> {
    return this.#shown(this.#core.ports.balance.refresh());
  }

  refreshCatalog(): Promise<void> {
    return this.#shown(this.#core.ports.catalog.refresh());
  }

  /** By the days of this window's time zone. */
  usageSummary(range: UsageRange): Promise<UsageSummary> {
    return this.#core.ports.usage.summary(range, -new Date().getTimezoneOffset());
  }

  /** Null while it can't be known. */
  deviceUsage(): Promise<DeviceUsage | null> {
    return this.#core.ports.usage.device().catch(() => null);
  }

  dispose(): void {
    this.#revision++;
  }

  #isNow(kind: AuthState['kind']): boolean {
    return this.#core.store.get().auth.kind === kind;
  }

  /** The answer tells whether nothing has begun since. */
  #begin(): () => boolean {
    const revision = ++this.#revision;
    return () => revision === this.#revision;
  }

  async #shown(action: Promise<void>): Promise<void> {
    await this.#core.toasts.guarded(action, undefined);
  }

  async #leaveAccount(signedOut: Promise<void>): Promise<boolean> {
    try {
      await signedOut;
      return true;
    } catch (error) {
      this.#core.toasts.report(error);
      return this.#isNow('signed-out');
    }
  }

  async #leaveHost(
    host: WebSession,
    signedOut: Promise<void>,
    isNewest: () => boolean,
  ): Promise<boolean> {
    const waited = new Promise(resolve => setTimeout(resolve, SIGN_OUT_WAIT_MS));
    await Promise.race([signedOut.catch(() => {}), waited]);
    if (!isNewest()) return false;
    try {
      await host.signOut();
      return true;
    } catch (error) {
      this.#core.toasts.report(error);
      return false;
    }
  }

  #clearScreen(): void {
    const { store } = this.#core;
    store.patch({ activeChatId: null, balance: null });
    // Only now: the new task has just found its panel as it was left.
    store.patch(({ ui }) => ({ ui: { ...ui, ...SIGNED_OUT_UI } }));
  }
}
