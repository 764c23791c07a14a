/** The desktop shell on an installed browser of the Chromium family. */
import { spawn } from 'node:child_process';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { BrowsingShell, GuestPartition, GuestPartitionOptions } from '../guest-pages.ts';
import type { MenuItem } from '../menu.ts';
import type {
  LoginItem,
  MessageBoxOptions,
  OpenDialogOptions,
  OsFamily,
  PowerEvent,
  RequestHandler,
  SaveDialogOptions,
  Screens,
  ShellTray,
  ShellWindow,
  StartOptions,
  StopKey,
  TextQuestion,
  Theme,
  TrayOptions,
  WindowOptions,
} from '../shell.ts';

import { findBrowserProgram } from '../system/browser-program.ts';
import { writeClipboard } from '../system/clipboard.ts';
import { DesktopBuses } from '../system/desktop-buses.ts';
import { DesktopNotifications } from '../system/desktop-notifications.ts';
import type { Dialogs } from '../system/dialogs.ts';
import { dataFolder, standardFolder } from '../system/folders.ts';
import { Keyring, type SecretKeeper } from '../system/keyring.ts';
import { systemLocale } from '../system/locale.ts';
import { macPermissions } from '../system/mac-permissions.ts';
import { MacKeychain, WindowsKeyring } from '../system/native/native-keyrings.ts';
import { askSystem } from '../system/native/native-script.ts';
import { openExternal } from '../system/open-external.ts';
import { openPath, showItemInFolder } from '../system/open-path.ts';
import { blockSuspension, Power } from '../system/power.ts';
import { runningPrograms } from '../system/run-program.ts';
import { type HeldFolder, holdFolder } from '../system/single-instance.ts';
import { Spelling } from '../system/spelling/spelling.ts';
import { X11StopKey } from '../system/stop-key.ts';
import { trashItem } from '../system/trash.ts';
import { LinuxTray } from '../system/tray.ts';
import { Vault } from '../system/vault.ts';
import { PageAddresses } from './addresses.ts';
import { ApplicationMenu } from './application-menu.ts';
import { BrowserLauncher } from './browser-launcher.ts';
import { Channels } from './channels.ts';
import type { ChromiumWindow } from './chromium-window.ts';
import type { GuestPartitions } from './guests/guest-partitions.ts';
import { OwnSchemes } from './own-schemes.ts';
import type { WindowEngine } from './window-engine.ts';

export interface ChromiumShellOptions {
  readonly applicationName: string;
  readonly packaged: boolean;
  /** What the desktop knows the installed application and its icon by. */
  readonly desktopEntry?: string | undefined;
  /** The user's choice of a browser. */
  readonly browserProgram?: string | undefined;
  /** The folder with the shell's built page scripts. */
  readonly windowScripts: string;
  /** Whoever started this process starts it again when it ends with this code. */
  readonly restartCode?: number | undefined;
}

/** Nothing happens before `start`. */
export function createChromiumShell(options: ChromiumShellOptions): ChromiumShell {
  return new ChromiumShell(options);
}

export class ChromiumShell implements BrowsingShell {
  readonly os = osFamily();
  readonly packaged: boolean;
  readonly channels = new Channels();
  readonly notifications: DesktopNotifications;
  readonly #options: ChromiumShellOptions;
  readonly #addresses: PageAddresses;
  readonly #schemes: OwnSchemes;
  readonly permissionApis = macPermissions(this.os);
  readonly #menu = new ApplicationMenu();
  /** Settles when there is something to see. What speaks to the desktop would hold that up. */
  readonly #firstSight = Promise.withResolvers<void>();
  readonly #buses = new DesktopBuses(process.env, this.#firstSight.promise);
  readonly #power = new Power(this.os, this.#buses);
  #dataFolder: string;
  #unseen = false;
  #held: HeldFolder | null = null;
  #starting: Promise<void> | undefined;
  #engine: WindowEngine | undefined;
  #dialogs: Dialogs | undefined;
  #guests: GuestPartitions | undefined;
  #vault: Vault | undefined;
  #stopKey: StopKey | undefined;

  constructor(options: ChromiumShellOptions) {
    this.#options = options;
    this.packaged = options.packaged;
    this.#addresses = new PageAddresses(options.applicationName);
    this.#schemes = new OwnSchemes(this.#addresses);
    this.notifications = new DesktopNotifications({
      applicationName: options.applicationName,
      desktopEntry: options.desktopEntry,
      bus: () => this.#buses.session(),
      isSupported: () => this.os === 'linux' && !this.#unseen,
    });
    this.#dataFolder = dataFolder({ ...this.#places, name: options.applicationName });
  }

  get locale(): string {
    return systemLocale({ os: this.os, env: process.env });
  }

  get windows(): readonly ChromiumWindow[] {
    return this.#engine?.windows ?? [];
  }

  get dataFolder(): string {
    return this.#dataFolder;
  }

  moveData(folder: string): void {
    if (this.#engine || this.#held) throw new Error('the data folder is in use');
    this.#dataFolder = folder;
  }

  standardFolder(name: string): string {
    return standardFolder(this.#places, name);
  }

  async holdSingleInstance(onSecondStart: () => void): Promise<boolean> {
    this.#held = await holdFolder(this.#dataFolder, onSecondStart);
    return this.#held !== null;
  }

  start(start: StartOptions): Promise<void> {
    this.#unseen = start.unseen;
    this.#starting = this.#startEngine(start);
    return this.#starting;
  }

  async stop(): Promise<void> {
    this.#dialogs?.close();
    await this.#starting;
    await Promise.all([this.#guests?.stop(), this.#engine?.stop()]);
    this.#power.close();
    this.#buses.close();
    await this.#held?.release();
  }

  relaunchAfterExit(): void {
    const { restartCode } = this.#options;
    process.once('exit', () => {
      if (restartCode !== undefined) {
        process.exitCode = restartCode;
        return;
      }
      spawn(process.execPath, [...process.execArgv, ...process.argv.slice(1)], {
        detached: true,
        stdio: 'inherit',
      }).unref();
    });
  }

  async openWindow(options: WindowOptions): Promise<ChromiumWindow> {
    const window = await this.#started.openWindow(options);
    window.events.subscribe(({ type }) => {
      if (type === 'ready-to-show') setImmediate(this.#firstSight.resolve);
    });
    return window;
  }

  guestPartition(options: GuestPartitionOptions): GuestPartition {
    if (!this.#guests) throw new Error('the shell has not been started');
    return this.#guests.partition(options);
  }

  async screens(): Promise<Screens> {
    return this.#started.screens();
  }

  setTheme(theme: Theme): void {
    this.#started.setTheme(theme);
  }

  async isDark(): Promise<boolean> {
    return this.#started.isDark();
  }

  handleScheme(name: string, handler: RequestHandler): void {
    this.#schemes.handle(name, handler);
    this.#engine?.followSchemes().catch(() => {});
  }

  frameAddress(url: string): string {
    return this.#addresses.toFrame(url);
  }

  async showErrorBox(title: string, text: string): Promise<void> {
    const { showErrorBox } = await import('../system/error-box.ts');
    const owner = this.windows.find(({ state }) => state.visible && !state.minimized);
    await showErrorBox(this.os, title, text, owner?.x11Window);
  }

  async openExternal(url: string): Promise<void> {
    await openExternal(this.os, url);
  }

  async messageBox(options: MessageBoxOptions, owner?: ShellWindow): Promise<number> {
    return this.#visibleDialogs.messageBox(options, this.#own(owner));
  }

  async askText(question: TextQuestion, owner?: ShellWindow): Promise<string | null> {
    return this.#visibleDialogs.askText(question, this.#own(owner));
  }

  async openDialog(options: OpenDialogOptions, owner?: ShellWindow): Promise<readonly string[]> {
    return this.#visibleDialogs.openDialog(options, this.#own(owner));
  }

  async saveDialog(options: SaveDialogOptions, owner?: ShellWindow): Promise<string | null> {
    return this.#visibleDialogs.saveDialog(options, this.#own(owner));
  }

  async openPath(path: string): Promise<string> {
    return openPath(this.os, path);
  }

  async showItemInFolder(path: string): Promise<void> {
    await showItemInFolder(this.os, path);
  }

  async trashItem(path: string): Promise<void> {
    await trashItem(this.os, path);
  }

  async writeClipboard(format: string, data: string): Promise<void> {
    await writeClipboard(this.os, format, data);
  }

  async thumbnail(file: string, height: number): Promise<string | null> {
    return this.#started.thumbnail(file, height);
  }

  /** Each data folder has a key of its own, so that a second one spoils nothing of the first. */
  get secrets(): Vault {
    this.#vault ??= new Vault(this.#keyring);
    return this.#vault;
  }

  setMenu(menu: readonly MenuItem[]): void {
    this.#menu.set(menu);
  }

  openTray(options: TrayOptions): ShellTray {
    if (this.os !== 'linux') throw new Error(`there is no way to the tray on ${this.os} yet`);
    return new LinuxTray(this.#buses, options);
  }

  get stopKey(): StopKey | undefined {
    const { DISPLAY: display } = process.env;
    if (this.os === 'linux' && display && !this.#unseen) this.#stopKey ??= new X11StopKey(display);
    return this.#stopKey;
  }

  async ownProcesses(): Promise<readonly number[]> {
    return [process.pid, ...runningPrograms(), ...((await this.#engine?.processes()) ?? [])];
  }

  async toggleDictation(): Promise<boolean> {
    return this.os !== 'linux' && (await askSystem(this.os, 'dictation', {})) === true;
  }

  async setLoginItem({ openAtLogin: open, path, args = [] }: LoginItem): Promise<void> {
    if (this.os === 'linux') throw new Error('Linux keeps no list of login items');
    const item = {
      name: this.#options.applicationName,
      open,
      path: path ?? process.execPath,
      args,
    };
    await askSystem(this.os, 'login-item', item);
  }

  onPower(event: PowerEvent, listener: () => void): () => void {
    return this.#power.on(event, listener);
  }

  blockSuspension(): () => void {
    return blockSuspension(this.os, this.#options.applicationName);
  }

  get #keyring(): SecretKeeper {
    const { applicationName } = this.#options;
    const folder = this.#dataFolder;
    if (this.os === 'darwin') return new MacKeychain(applicationName, folder);
    return this.os === 'win32'
      ? new WindowsKeyring(folder)
      : new Keyring(applicationName, { folder });
  }

  get #visibleDialogs(): Dialogs {
    if (this.#unseen) throw new Error('an unseen application shows no dialogs');
    if (!this.#dialogs) throw new Error('the shell has not been started');
    return this.#dialogs;
  }

  #own(window: ShellWindow | undefined): ChromiumWindow | undefined {
    return this.windows.find(own => own === window);
  }

  async #startEngine(start: StartOptions): Promise<void> {
    const { applicationName, windowScripts: scripts } = this.#options;
    const { os, channels } = this;
    const addresses = this.#addresses;
    const launcher = new BrowserLauncher({
      os,
      program: () => this.#program,
      folder: join(this.#dataFolder, 'browser'),
      addresses,
      unseen: start.unseen,
      locale: this.locale,
    });
    const first = launcher.launch();
    // Whoever opens a window hears of a failure.
    await first.catch(() => {});
    // All that the browser doesn't need loads while it gets ready.
    const [{ WindowEngine }, { GuestPartitions }, { Dialogs }] = await Promise.all([
      import('./window-engine.ts'),
      import('./guests/guest-partitions.ts'),
      import('../system/dialogs.ts'),
    ]);
    const schemes = this.#schemes;
    const spelling = new Spelling(join(this.#dataFolder, 'own-words.txt'));
    const options = {
      applicationName,
      os,
      addresses,
      scripts,
      channels,
      schemes,
      start,
      menu: this.#menu,
      spelling,
    };
    const engine = new WindowEngine(launcher, first, options);
    this.#engine = engine;
    this.#dialogs = new Dialogs({
      os,
      title: applicationName,
      folder: () => this.standardFolder('documents'),
    });
    this.#guests = new GuestPartitions({
      addresses,
      dialogs: {
        accept: 'OK',
        cancel: this.locale.startsWith('ru') ? 'Отмена' : 'Cancel',
        messageBox: (box, owner) => this.messageBox(box, owner),
        askText: (question, owner) => this.askText(question, owner),
        openDialog: (wanted, owner) => this.openDialog(wanted, owner),
      },
      program: () => this.#program,
      folder: join(this.#dataFolder, 'guests'),
      locale: this.locale,
      unseen: start.unseen,
      windows: async () => {
        const [userAgent, scale] = await Promise.all([engine.userAgent(), engine.scale()]);
        return { userAgent, scale };
      },
    });
  }

  get #program(): string {
    const { browserProgram: setting } = this.#options;
    return findBrowserProgram({ os: this.os, env: process.env, setting });
  }

  get #started(): WindowEngine {
    if (!this.#engine) throw new Error('the shell has not been started');
    return this.#engine;
  }

  get #places() {
    return { os: this.os, env: process.env, home: homedir() };
  }
}

function osFamily(): OsFamily {
  const { platform } = process;
  return platform === 'win32' || platform === 'darwin' ? platform : 'linux';
}
