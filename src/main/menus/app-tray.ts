/** The application in the desktop's tray: a way back to hidden windows, and how many tasks work. */
import { join } from 'node:path';
import type { Preferences } from '../../domain/settings/settings-document.ts';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { MENU_LINE, type MenuItem } from '../../shell/menu.ts';
import type { DesktopShell, OsFamily, ShellTray } from '../../shell/shell.ts';
import { labelsIn, TRAY } from './menu-texts.ts';

export interface TrayActions {
  readonly show: () => void;
  readonly openSettings: () => void;
  readonly quit: () => void;
}

export class AppTray {
  readonly #actions: TrayActions;
  readonly #tray: ShellTray;
  #language: string;
  #working = 0;

  constructor(
    shell: Pick<DesktopShell, 'os' | 'openTray'>,
    actions: TrayActions,
    iconFolder: string,
    language: string,
  ) {
    this.#actions = actions;
    this.#language = language;
    this.#tray = shell.openTray({
      name: 'tarn-verdal',
      icon: join(iconFolder, trayIconFile(shell.os)),
      tooltip: this.#tooltip,
      menu: this.#menu,
      onClick: actions.show,
    });
  }

  /** Whether the user can see it. */
  get isShown(): boolean {
    return this.#tray.isShown;
  }

  get shown(): ShellTray['shown'] {
    return this.#tray.shown;
  }

  setLanguage(language: string): void {
    if (language === this.#language) return;
    this.#language = language;
    this.#tray.setMenu(this.#menu);
    this.#tray.setTooltip(this.#tooltip);
  }

  setActivity(working: number): void {
    if (working === this.#working) return;
    this.#working = working;
    this.#tray.setTooltip(this.#tooltip);
  }

  destroy(): void {
    this.#tray.destroy();
  }

  get #tooltip(): string {
    if (this.#working === 0) return APPLICATION_NAME;
    return labelsIn(TRAY, this.#language)('working').replace('{n}', String(this.#working));
  }

  get #menu(): readonly MenuItem[] {
    const text = labelsIn(TRAY, this.#language);
    const { show, openSettings, quit } = this.#actions;
    return [
      { kind: 'command', label: text('show'), run: show },
      { kind: 'command', label: text('settings'), run: openSettings },
      MENU_LINE,
      { kind: 'command', label: text('quit'), run: quit },
    ];
  }
}

/** Brings the tray in line with the preferences; gives the one that is there from now on. */
export function syncAppTray(
  current: AppTray | undefined,
  { closeToTray, language }: Pick<Preferences, 'closeToTray' | 'language'>,
  create: (language: string) => AppTray,
  working: number,
): AppTray | undefined {
  if (!closeToTray) {
    current?.destroy();
    return undefined;
  }
  const tray = current ?? create(language);
  tray.setLanguage(language);
  tray.setActivity(working);
  return tray;
}

/** The system tints the one for the menu bar of macOS. */
function trayIconFile(os: OsFamily): string {
  return os === 'darwin' ? 'trayTemplate.png' : 'tray.png';
}
