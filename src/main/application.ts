/** The running application: its windows, its core and its one end. */

import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { languageOfLocale } from '../shared/area-texts.ts';
import { APPLICATION_NAME, ERROR_REPORTS_DSN } from '../shared/build-settings.ts';
import { contentSecurityPolicy } from '../shared/csp.ts';
import { messageOf } from '../shared/unknown-values.ts';
import type { BrowsingShell } from '../shell/guest-pages.ts';
import type { Core } from './core/core.ts';
import { applicationFolder, packaged, version } from './desktop/application-build.ts';
import { HIDDEN_ARG } from './desktop/launch-at-login.ts';
import type { DevelopmentSwitches } from './development-switches.ts';
import type { DesktopMenus } from './menus/desktop-menus.ts';
import { activeProfileDir } from './services/account/profiles.ts';
import type { DesktopReports } from './services/error-reports/desktop-reports.ts';
import { log, logFlushed } from './services/log/log.ts';
import { ASKABLE_PERMISSIONS } from './windows/window-security.ts';
import type { AppWindows } from './windows/windows.ts';

const FAILURE_HEADING = {
  'startup failed': {
    ru: 'Tarn Verdal не может запуститься:',
    en: 'Tarn Verdal could not start:',
  },
  'window load failed': {
    ru: 'Не удалось открыть окно:',
    en: 'Could not open the window:',
  },
};

export class Application {
  readonly #shell: BrowsingShell;
  readonly #switches: DevelopmentSwitches;
  #windows: AppWindows | undefined;
  #core: Core | undefined;
  #reports: DesktopReports | undefined;
  #menus: DesktopMenus | undefined;
  /** "failed": everything is closed, and only the message that tells why is left. */
  #stage: 'open' | 'closing' | 'failed' = 'open';

  constructor(shell: BrowsingShell, switches: DevelopmentSwitches) {
    this.#shell = shell;
    this.#switches = switches;
  }

  /**
   * Opens the first window once every service stands; the shell gets ready meanwhile. Where the
   * application runs already, that one shows its window and this process ends.
   */
  async start(): Promise<void> {
    try {
      if (!(await this.#shell.holdSingleInstance(() => this.#showAgain()))) {
        log('start: the application runs already and shows its window');
        process.exit(0);
      }
      await this.#startShell();
      await this.#startReports();
      this.#windows = await this.#prepareWindows();
      this.#menus = await this.#prepareMenus();
      if (!this.#switches.mock) this.#core = await this.#buildCore(this.#windows);
      if (this.#core) this.#menus.follow(this.#core);
      const window = await this.#windows.createWindow(process.argv.includes(HIDDEN_ARG));
      window.events.subscribe(({ type }) => type === 'loaded' && this.#core?.onLoaded());
    } catch (error) {
      await this.#startupFailed(error);
    }
  }

  /** Closes the windows, then the services in their order. Asked again meanwhile, it goes on. */
  async quit(reason: string): Promise<void> {
    if (this.#stage === 'failed') process.exit(1);
    if (this.#stage === 'closing') return;
    this.#stage = 'closing';
    log(`quit: ${reason}`);
    await this.#close();
    process.exit(0);
  }

  /** Tells the makers of an error that nobody expected, where the user lets us. */
  async report(error: unknown): Promise<void> {
    await this.#reports?.main(error);
  }

  /** Before there is a window it comes anyway, and after the last one nothing is left to show. */
  async #showAgain(): Promise<void> {
    if (this.#windows?.main) await this.#windows.showAll();
  }

  async #startShell(): Promise<void> {
    const { background, devUrl, devNonce } = this.#switches;
    const policy = contentSecurityPolicy({ devServer: devUrl, nonce: devNonce });
    const ownPages = devUrl ?? 'file://';
    // Their names change with what is in them, so the browser needn't ask for them again.
    const assets = pathToFileURL(join(applicationFolder, 'dist/renderer/assets/')).href;
    await this.#shell.start({
      unseen: background,
      permissions: ASKABLE_PERMISSIONS,
      pageHeaders: url => ({
        ...(url.startsWith(ownPages) && { 'Content-Security-Policy': policy }),
        ...(url.startsWith(assets) && { 'Cache-Control': 'max-age=31536000, immutable' }),
      }),
      onRefusedHost: host => log(`windows: refused a request to ${host}`),
    });
  }

  /** Before the core: it may be what fails. */
  async #startReports(): Promise<void> {
    if (ERROR_REPORTS_DSN === '' || this.#switches.mock) return;
    try {
      const { startDesktopReports } = await import('./services/error-reports/desktop-reports.ts');
      this.#reports = startDesktopReports({
        profileDir: activeProfileDir(this.#shell.dataFolder),
        enabled: () => this.#core?.preferences().errorReports,
        packaged: this.#shell.packaged,
        version,
        applicationFolder,
      });
    } catch (error) {
      log(`error reports: ${messageOf(error)}`);
    }
  }

  async #prepareWindows(): Promise<AppWindows> {
    const { AppWindows } = await import('./windows/windows.ts');
    const { registerWindowIpc } = await import('./windows/window-channels.ts');
    const windows = new AppWindows({
      shell: this.#shell,
      switches: this.#switches,
      entry: {
        devUrl: this.#switches.devUrl ?? null,
        file: join(applicationFolder, 'dist/renderer/index.html'),
      },
      bridgeFile: join(applicationFolder, 'dist/window/bridge.js'),
      stateFile: join(this.#shell.dataFolder, 'window-state.json'),
      onLoadFailure: (error, last) =>
        last ? this.#startupFailed(error) : this.#windowFailed(error),
      onFocused: () => this.#core?.onFocus(),
      onClosed: window => this.#core?.callerGone(String(window)),
      onLastClosed: () => this.quit('the last window was closed'),
      language: () => this.#menus?.language ?? 'ru',
      closesToTray: () => this.#menus?.closesToTray === true,
      trayAppears: async () => (await this.#menus?.trayAppears()) === true,
    });
    registerWindowIpc(this.#shell.channels, windows, report => this.#reports?.renderer(report));
    return windows;
  }

  async #prepareMenus(): Promise<DesktopMenus> {
    const { DesktopMenus } = await import('./menus/desktop-menus.ts');
    return new DesktopMenus({
      shell: this.#shell,
      windows: () => this.#windows,
      trayIcons: join(applicationFolder, packaged ? 'tray' : 'build/tray'),
      quit: reason => this.quit(reason),
    });
  }

  async #buildCore(windows: AppWindows): Promise<Core> {
    const { createMainApp } = await import('./desktop/desktop-platform.ts');
    return createMainApp({
      shell: this.#shell,
      windows,
      quit: () => this.quit('restart'),
    });
  }

  async #windowFailed(error: unknown): Promise<void> {
    log(`window load failed: ${messageOf(error)}`);
    // Whoever quits has no use for the window.
    if (this.#stage === 'open') await this.#showFailure('window load failed', error);
  }

  async #startupFailed(error: unknown): Promise<void> {
    if (this.#stage !== 'open') return;
    this.#stage = 'closing';
    log(`startup failed: ${messageOf(error)}`);
    await this.#close();
    this.#stage = 'failed';
    await Promise.all([this.report(error), this.#showFailure('startup failed', error)]);
    process.exit(1);
  }

  async #showFailure(kind: keyof typeof FAILURE_HEADING, error: unknown): Promise<void> {
    // Nobody would close the box; the log has told it.
    if (this.#switches.background) return;
    const language = this.#menus?.language ?? languageOfLocale(this.#shell.locale);
    const heading = FAILURE_HEADING[kind][language];
    await this.#shell.showErrorBox(APPLICATION_NAME, `${heading}\n${messageOf(error)}`);
  }

  /** Whatever fails here, the process must be able to end. */
  async #close(): Promise<void> {
    try {
      this.#menus?.close();
      await this.#windows?.closeAll();
      await this.#core?.shutdown();
      await this.#shell.stop();
    } catch (error) {
      log(`shutdown failed: ${messageOf(error)}`);
    }
    await logFlushed();
  }
}
