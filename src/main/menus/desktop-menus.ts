/** The application's menu and tray, which follow the settings and the tasks at work. */
import type { Preferences } from '../../domain/settings/settings-document.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type { DesktopShell } from '../../shell/shell.ts';
import type { Core } from '../core/core.ts';
import { log } from '../services/log/log.ts';
import type { AppWindows } from '../windows/windows.ts';
import { appMenuTemplate, type MenuChoice } from './app-menu.ts';
import { AppTray, syncAppTray } from './app-tray.ts';

export interface DesktopMenusOptions {
  readonly shell: DesktopShell;
  readonly windows: () => AppWindows | undefined;
  readonly trayIcons: string;
  readonly quit: (reason: string) => void;
}

/** A desktop that has just begun may show its tray later than us. */
const TRAY_LIMIT_MS = 20_000;

export class DesktopMenus {
  readonly #options: DesktopMenusOptions;
  #preferences: Preferences | undefined;
  #tray: AppTray | undefined;
  #working = 0;
  #closed = false;

  constructor(options: DesktopMenusOptions) {
    this.#options = options;
    this.#syncMenu();
  }

  /** The one that the user has set, as soon as the settings are known. */
  get language(): Preferences['language'] | undefined {
    return this.#preferences?.language;
  }

  /** Whether a closed window can be found again. */
  get closesToTray(): boolean {
    return this.#tray?.isShown === true && this.#preferences?.closeToTray === true;
  }

  follow(core: Pick<Core, 'preferences' | 'onPreferences' | 'onActivity'>): void {
    const sync = (preferences: Preferences) => {
      if (this.#closed) return;
      this.#preferences = preferences;
      this.#syncMenu();
      this.#syncTray(preferences);
    };
    sync(core.preferences());
    core.onPreferences(sync);
    core.onActivity(working => {
      this.#working = working;
      this.#tray?.setActivity(working);
    });
  }

  /** Whether the tray has appeared, which may take a moment; false when none is wanted or comes. */
  async trayAppears(): Promise<boolean> {
    const tray = this.#tray;
    if (!tray || tray.isShown || !this.#preferences?.closeToTray) return this.closesToTray;
    return new Promise(resolve => {
      const end = (isThere: boolean) => {
        clearTimeout(timer);
        stop();
        resolve(isThere);
      };
      const timer = setTimeout(() => end(false), TRAY_LIMIT_MS).unref();
      const stop = tray.shown.subscribe(end);
    });
  }

  /** The application ends: nothing is left to come back to. */
  close(): void {
    this.#closed = true;
    this.#tray?.destroy();
    this.#tray = undefined;
  }

  #syncMenu(): void {
    const { shell } = this.#options;
    const run = (choice: MenuChoice) => {
      this.#run(choice).catch(error => log(`menu: ${choice}: ${messageOf(error)}`));
    };
    const language = this.language ?? 'ru';
    shell.setMenu(appMenuTemplate(shell.os === 'darwin', !shell.packaged, language, run));
  }

  #syncTray(preferences: Preferences): void {
    const { shell, trayIcons, quit } = this.#options;
    const actions = {
      show: () => this.#withWindows(windows => windows.showAll()),
      openSettings: () => this.#withWindows(windows => windows.openSettings()),
      quit: () => quit('chosen in the tray'),
    };
    const create = (language: string) => {
      const tray = new AppTray(shell, actions, trayIcons, language);
      tray.shown.subscribe(isThere => isThere || void this.#onTrayGone());
      return tray;
    };
    try {
      this.#tray = syncAppTray(this.#tray, preferences, create, this.#working);
    } catch (error) {
      log(`tray: ${messageOf(error)}`);
    }
  }

  /** What it hides would be lost to the user. Desktops also restart their trays. */
  async #onTrayGone(): Promise<void> {
    if (this.#closed || (await this.trayAppears()) || this.#closed) return;
    this.#withWindows(async windows => windows.showHidden());
  }

  async #run(choice: MenuChoice): Promise<void> {
    const { windows, quit } = this.#options;
    if (choice === 'quit') quit('chosen in the menu');
    else if (choice === 'new-window') await windows()?.openAnother();
    else if (choice === 'hide') windows()?.hideMain();
    else await windows()?.sendCommand(choice);
  }

  #withWindows(act: (windows: AppWindows) => Promise<unknown>): void {
    const windows = this.#options.windows();
    if (windows) act(windows).catch(error => log(`tray: ${messageOf(error)}`));
  }
}
