/** The application's windows: how each one opens, loads its page, is shown and goes. */
import { readFileSync } from 'node:fs';
import { setImmediate, setTimeout } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { IPC, MOCK_PRELOAD_ARGUMENT, type WindowStateMessage } from '../../shared/ipc.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type {
  DesktopShell,
  MessageSender,
  Rectangle,
  ShellWindow,
  WindowEvent,
} from '../../shell/shell.ts';
import { type DevelopmentSwitches, routerPage } from '../development-switches.ts';
import { setSystemDictation } from '../menus/dictation.ts';
import { MENU_STYLE } from '../menus/menu-style.ts';
import { textContextMenuTemplate } from '../menus/text-menu.ts';
import { log } from '../services/log/log.ts';
import { MIN_WINDOW_SIZE, placeWindow, settleBounds } from './window-placement.ts';
import { WindowRecovery } from './window-recovery.ts';
import { type AppEntry, guardAppWindow, isTrustedSender } from './window-security.ts';
import { readSavedWindow, trackWindowState } from './window-state.ts';

/** The canvas colours of the two themes, shown until the page draws. */
const DARK_CANVAS = '#111214';
const LIGHT_CANVAS = '#f8f8f8';
const CONSOLE_TEXT_MAX = 500;
/** How long a page that hangs can hold up the end of the application. A busy machine needs seconds. */
const CLOSING_MAX_MS = 10_000;

export interface AppWindowsOptions {
  readonly shell: DesktopShell;
  readonly entry: AppEntry;
  readonly switches: DevelopmentSwitches;
  readonly bridgeFile: string;
  /** Remembers where the windows stand. */
  readonly stateFile: string;
  /** A window's page could not be loaded. The window goes, unless it is the `last`. */
  readonly onLoadFailure: (error: unknown, last: boolean) => void;
  readonly onFocused: () => void;
  readonly onClosed: (window: number) => void;
  readonly onLastClosed: () => void;
  /** Of the menus. */
  readonly language: () => string;
  /** Whether a closed window only hides, because the tray brings it back. */
  readonly closesToTray: () => boolean;
  /** Whether a window may begin hidden; tells once it is known whether the tray is there. */
  readonly trayAppears: () => Promise<boolean>;
}

export class AppWindows {
  readonly #options: AppWindowsOptions;
  readonly #live = new Set<ShellWindow>();
  /** To be maximised when first shown. */
  readonly #pendingMaximize = new WeakSet<ShellWindow>();
  #main: ShellWindow | undefined;
  /** From now on windows close, whatever the tray could do for them. */
  #closing = false;
  readonly #recovery = new WindowRecovery();

  constructor(options: AppWindowsOptions) {
    this.#options = options;
  }

  get all(): readonly ShellWindow[] {
    return [...this.#live];
  }

  /** The window focused last: the one that menus, a second start and dialogs mean. */
  get main(): ShellWindow | undefined {
    return this.#main;
  }

  /** The window whose page truly sent a message; nothing for frames inside it and other pages. */
  senderOf(sender: MessageSender): ShellWindow | undefined {
    const { entry, shell } = this.#options;
    const trusted = this.#live.has(sender.window) && isTrustedSender(sender, entry, shell.os);
    return trusted ? sender.window : undefined;
  }

  broadcast(channel: string, payload: unknown): void {
    for (const window of this.#live) {
      try {
        window.send(channel, payload);
      } catch (error) {
        log(`window broadcast ${channel}: ${error}`);
      }
    }
  }

  async createWindow(startHidden = false): Promise<ShellWindow> {
    const { shell, entry, switches, bridgeFile, stateFile } = this.#options;
    const [screens, dark] = await Promise.all([shell.screens(), shell.isDark()]);
    const { bounds, maximized } = placeWindow(readSavedWindow(stateFile), screens);
    const window: ShellWindow = await shell.openWindow({
      title: APPLICATION_NAME,
      bounds,
      minimumWidth: Math.min(MIN_WINDOW_SIZE.width, bounds.width),
      minimumHeight: Math.min(MIN_WINDOW_SIZE.height, bounds.height),
      backgroundColor: dark ? DARK_CANVAS : LIGHT_CANVAS,
      bridge: {
        script: readFileSync(bridgeFile, 'utf8'),
        arguments: switches.mock ? [MOCK_PRELOAD_ARGUMENT] : [],
      },
      ...guardAppWindow(entry, shell.os, url => {
        this.openExternal(url).catch(error => log(`open external failed: ${messageOf(error)}`));
      }),
      textMenu: (place, actions) =>
        textContextMenuTemplate(place, shell.os === 'darwin', this.#options.language(), actions),
      menuStyle: MENU_STYLE,
      mayClose: () => this.#mayClose(() => window),
    });
    this.#live.add(window);
    this.#main ??= window;
    if (maximized) this.#pendingMaximize.add(window);
    window.events.subscribe(event => this.#follow(window, event));
    // The page loads meanwhile.
    const settled = this.#settle(window, bounds);
    // A page that loads again later leaves a hidden window hidden.
    const stopWaiting = window.events.subscribe(({ type }) => {
      if (type !== 'ready-to-show') return;
      stopWaiting();
      void settled.then(() => this.#showFirst(window, startHidden));
    });
    window.events.subscribe(logPage);
    window.load(pageAddress(entry, switches)).catch(error => this.#loadFailed(window, error));
    return window;
  }

  /** One more window, which becomes the main one. */
  async openAnother(): Promise<void> {
    this.#main = await this.createWindow();
  }

  /** Puts the main window away. Without a tray it stays where the user can find it. */
  hideMain(): void {
    if (this.#options.closesToTray()) this.#main?.hide();
    else this.#main?.minimize();
  }

  /** Each may hold what the user has yet to save. */
  showHidden(): void {
    for (const window of this.#live) if (!window.state.visible) this.#showRestored(window);
  }

  /** From the tray, or by another start: every window is there again, the main one in front. */
  async showAll(): Promise<void> {
    this.showHidden();
    await this.showWindow();
  }

  async showWindow(): Promise<ShellWindow> {
    const window = this.#main ?? (await this.createWindow());
    if (window.state.minimized) window.restore();
    this.#showRestored(window);
    window.focus();
    return window;
  }

  /** Settles when every page has gone, and has saved what it still had to save. */
  async closeAll(): Promise<void> {
    this.#closing = true;
    const gone = this.all.map(
      window =>
        new Promise<void>(resolve => {
          window.events.subscribe(({ type }) => type === 'closed' && resolve());
          window.close();
        }),
    );
    await Promise.race([Promise.all(gone), setTimeout(CLOSING_MAX_MS, undefined, { ref: false })]);
    // What they asked for last begins before the services close.
    await setImmediate();
  }

  async openSettings(): Promise<void> {
    (await this.showWindow()).send(IPC.windowOpenSettings);
  }

  async sendCommand(command: string): Promise<void> {
    (await this.showWindow()).send(IPC.windowCommand, command);
  }

  /** Of the system; false where there is none. */
  async setDictation(on: boolean): Promise<boolean> {
    const { shell } = this.#options;
    return setSystemDictation(on, {
      os: shell.os,
      async sendAction() {
        await shell.toggleDictation();
      },
      pressKeys: () => shell.toggleDictation(),
    });
  }

  /** In the system's browser, unless a developer wants it left alone. */
  async openExternal(url: string): Promise<void> {
    const { shell, switches } = this.#options;
    if (!switches.noBrowser) await shell.openExternal(routerPage(url, switches));
  }

  #follow(window: ShellWindow, event: WindowEvent): void {
    switch (event.type) {
      case 'focused':
        this.#main = window;
        window.send(IPC.windowStateChanged, windowState(window));
        this.#options.onFocused();
        break;
      case 'maximized':
      case 'unmaximized':
      case 'blurred':
        window.send(IPC.windowStateChanged, windowState(window));
        break;
      case 'page-gone':
        this.#recover(window);
        break;
      case 'closed':
        this.#live.delete(window);
        if (this.#main === window) this.#main = this.all[0];
        this.#options.onClosed(window.id);
        if (event.lost && !this.#closing) this.#recover(window);
        else if (this.#live.size === 0 && !this.#recovery.underWay) this.#options.onLastClosed();
    }
  }

  #mayClose(window: () => ShellWindow): boolean {
    if (this.#closing || !this.#options.closesToTray()) return true;
    window().hide();
    return false;
  }

  async #showFirst(window: ShellWindow, startHidden: boolean): Promise<void> {
    if (startHidden && (await this.#options.trayAppears())) return;
    if (!window.closed) this.#showRestored(window);
  }

  /** What shows the windows may fail while tasks are at work, which go on meanwhile. */
  #recover(window: ShellWindow): void {
    this.#recovery
      .run(async () => {
        if (!this.#closing) await this.#replace(window);
      })
      .catch(error => this.#options.onLoadFailure(error, this.#live.size === 0));
  }

  async #replace(window: ShellWindow): Promise<void> {
    log('windows: one that was lost opens again');
    const hidden = !window.state.visible;
    window.destroy();
    await this.createWindow(hidden);
  }

  /** A window that can't be put in its place is shown where it is. */
  async #settle(window: ShellWindow, bounds: Rectangle): Promise<void> {
    try {
      await window.setBounds(bounds);
      await settleBounds(window, bounds);
    } catch (error) {
      log(`window place: ${messageOf(error)}`);
    }
    trackWindowState(window, this.#options.stateFile, () => this.#pendingMaximize.has(window));
  }

  #showRestored(window: ShellWindow): void {
    if (this.#pendingMaximize.delete(window)) window.maximize();
    window.show();
  }

  #loadFailed(window: ShellWindow, error: unknown): void {
    if (window.closed) return;
    const last = this.#live.size === 1;
    if (!last) window.destroy();
    this.#options.onLoadFailure(error, last);
  }
}

export function windowState(window: ShellWindow): WindowStateMessage {
  const { maximized, focused } = window.state;
  return { maximized, focused };
}

function pageAddress(entry: AppEntry, switches: DevelopmentSwitches): string {
  const url = new URL(entry.devUrl ?? pathToFileURL(entry.file));
  if (switches.fast) url.searchParams.set('fast', '1');
  if (switches.mock) url.searchParams.set('mock', '1');
  if (switches.startHash) url.hash = switches.startHash;
  return url.href;
}

function logPage(event: WindowEvent): void {
  switch (event.type) {
    case 'loaded':
      log('renderer: loaded');
      break;
    case 'load-failed':
      log(`renderer: load failed ${event.code} ${event.description}`);
      break;
    case 'page-gone':
      log(`renderer: gone (${event.reason}, exit ${event.exitCode})`);
      break;
    case 'bridge-failed':
      log(`renderer: ${event.message}`);
      break;
    case 'console-error':
      log(`renderer console: ${event.text.slice(0, CONSOLE_TEXT_MAX)}`);
  }
}
