/** What runs while the application has windows: the browser, and the server of its pages. */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import type { OsFamily, Screens, StartOptions, Theme, WindowOptions } from '../shell.ts';
import { PageAddresses } from './addresses.ts';
import { Browser, type BrowserPage } from './browser.ts';
import type { Channels } from './channels.ts';
import { ChromiumWindow } from './chromium-window.ts';
import type { Desktop, HeldWindow } from './desktop.ts';
import { endLeftOverBrowser } from './left-over.ts';
import type { OwnSchemes } from './own-schemes.ts';
import { PageServer } from './page-server.ts';
import { isPageDark } from './page-theme.ts';
import { refuseAllPermissions } from './permissions.ts';
import { PlainDesktop } from './plain-desktop.ts';
import { RequestGuard } from './request-guard.ts';
import { UnseenDesktop } from './unseen-desktop.ts';
import { WindowPlace } from './window-place.ts';
import { readWindowScripts } from './window-scripts.ts';
import { X11Desktop } from './x11-desktop.ts';

export interface EngineOptions {
  readonly applicationName: string;
  readonly os: OsFamily;
  readonly program: () => string;
  /** The browser's own folder. */
  readonly folder: string;
  readonly scripts: string;
  readonly channels: Channels;
  readonly schemes: OwnSchemes;
  readonly start: StartOptions;
}

interface RunningBrowser {
  readonly browser: Browser;
  readonly guard: RequestGuard;
  /** Settles when nothing can slip past the rules any more. */
  readonly guarded: Promise<unknown>;
  /** The window that the browser came with, until somebody opens a window. */
  spare: HeldPage | undefined;
}

interface HeldPage {
  readonly page: Promise<BrowserPage>;
  readonly window: Promise<HeldWindow>;
}

export class WindowEngine {
  readonly #options: EngineOptions;
  readonly #addresses: PageAddresses;
  readonly #server: PageServer;
  readonly #scripts: ReturnType<typeof readWindowScripts>;
  readonly #port: Promise<number>;
  readonly #desktop: Desktop;
  readonly #windows = new Set<ChromiumWindow>();
  #running: Promise<RunningBrowser>;
  #lastId = 0;
  #theme: Theme = 'system';

  constructor(options: EngineOptions) {
    this.#options = options;
    this.#desktop = desktopFor(options);
    this.#addresses = new PageAddresses(options.applicationName);
    this.#server = new PageServer(this.#addresses, options.schemes, url => this.#headersOf(url));
    this.#scripts = readWindowScripts(options.scripts);
    this.#port = this.#server.listen();
    this.#running = this.#startBrowser();
    // Whoever opens a window hears of a failure.
    for (const promise of [this.#scripts, this.#port, this.#running]) promise.catch(() => {});
  }

  /** Settles once the browser's process has been started, or could not be. */
  async launched(): Promise<void> {
    await this.#running.catch(() => {});
  }

  get windows(): readonly ChromiumWindow[] {
    return [...this.#windows];
  }

  async openWindow(options: WindowOptions): Promise<ChromiumWindow> {
    const running = await this.#runningBrowser();
    const { browser } = running;
    const held = running.spare ?? this.#openPage(browser);
    running.spare = undefined;
    const [page, heldWindow, scripts] = await Promise.all([
      held.page,
      held.window,
      this.#scripts,
      running.guarded,
    ]);
    this.#lastId += 1;
    const window = new ChromiumWindow({
      id: this.#lastId,
      browser,
      page,
      place: await WindowPlace.of(browser.protocol, page, heldWindow),
      server: this.#server,
      addresses: this.#addresses,
      channels: this.#options.channels,
      permissions: this.#options.start.permissions,
      scripts,
      frameless: this.#desktop.frameless,
      options,
    });
    window.setTheme(this.#theme);
    this.#windows.add(window);
    window.events.subscribe(({ type }) => {
      if (type === 'closed') this.#windows.delete(window);
    });
    await window.setBounds(options.bounds);
    return window;
  }

  async screens(): Promise<Screens> {
    return this.#desktop.screens();
  }

  setTheme(theme: Theme): void {
    this.#theme = theme;
    for (const window of this.#windows) window.setTheme(theme);
  }

  async isDark(): Promise<boolean> {
    if (this.#theme !== 'system') return this.#theme === 'dark';
    const { spare } = await this.#runningBrowser();
    const session = (await spare?.page)?.session ?? this.windows[0]?.devtools;
    return session !== undefined && isPageDark(session);
  }

  /** Takes in what has been registered since. */
  async followSchemes(): Promise<void> {
    const { guard } = await this.#running;
    await guard.watch(this.#options.schemes.names);
  }

  async stop(): Promise<void> {
    const running = await this.#running.catch(() => undefined);
    await running?.browser.end();
    this.#server.close();
    this.#desktop.close();
  }

  /** It ends with its last window, and comes back for the next one. */
  async #runningBrowser(): Promise<RunningBrowser> {
    const known = this.#running;
    if ((await known).browser.running) return known;
    if (this.#running === known) this.#running = this.#startBrowser();
    return this.#running;
  }

  async #startBrowser(): Promise<RunningBrowser> {
    const { os, program, folder, schemes, start } = this.#options;
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const [port] = await Promise.all([this.#port, endLeftOverBrowser(folder)]);
    const token = randomUUID();
    const browser = new Browser(
      program(),
      {
        os,
        folder,
        domain: this.#addresses.domain,
        port,
        unseen: start.unseen,
        superuser: process.getuid?.() === 0,
      },
      this.#server.blankPage(token),
    );
    const spare = this.#hold(token, browser.firstPage);
    const guard = new RequestGuard(browser.protocol, {
      mayOpen: (frame, address) => this.#mayOpen(frame, address),
      headersOf: url => (this.#addresses.isOurs(url) ? [] : this.#headersOf(url)),
      servedAt: url => schemes.servedAt(url, this.#addresses.domain),
    });
    const guarded = Promise.all([
      guard.watch(schemes.names),
      refuseAllPermissions(browser.protocol),
    ]);
    guarded.catch(() => {});
    return { browser, guard, guarded, spare };
  }

  #openPage(browser: Browser): HeldPage {
    const token = randomUUID();
    return this.#hold(token, browser.openPage(this.#server.blankPage(token)));
  }

  #hold(token: string, page: Promise<BrowserPage>): HeldPage {
    const window = this.#desktop.hold(token, page);
    window.catch(() => {});
    return { page, window };
  }

  #mayOpen(frame: string, address: string): boolean {
    if (this.#server.isBlankPage(address)) return true;
    const window = this.windows.find(window => window.containsFrame(frame));
    return window?.mayOpen(frame, address) ?? false;
  }

  #headersOf(address: string): [string, string][] {
    const headers = this.#options.start.pageHeaders(this.#addresses.toCaller(address));
    return Object.entries(headers).map(([name, value]) => [
      name,
      this.#options.schemes.allowedBy(value, this.#addresses.domain),
    ]);
  }
}

function desktopFor({ os, applicationName, start }: EngineOptions): Desktop {
  if (start.unseen) return new UnseenDesktop();
  return os === 'linux' ? new X11Desktop(applicationName, process.env.DISPLAY) : new PlainDesktop();
}
