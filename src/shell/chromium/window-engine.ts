/** Opens the windows, and holds what they share. */
import { randomUUID } from 'node:crypto';
import type { WindowAction } from '../menu.ts';
import type { OsFamily, Screens, StartOptions, Theme, WindowOptions } from '../shell.ts';
import type { Spelling } from '../system/spelling/spelling.ts';
import type { PageAddresses } from './addresses.ts';
import type { ApplicationMenu } from './application-menu.ts';
import type { Browser, BrowserPage } from './browser.ts';
import type { BrowserLauncher, LaunchedBrowser } from './browser-launcher.ts';
import type { Channels } from './channels.ts';
import { ChromiumWindow } from './chromium-window.ts';
import type { Desktop, HeldWindow } from './desktop.ts';
import type { OwnSchemes } from './own-schemes.ts';
import { PageServer } from './page-server.ts';
import { turnOnPageEvents } from './page-session.ts';
import { isPageDark } from './page-theme.ts';
import { refuseAllPermissions } from './permissions.ts';
import { PlainDesktop } from './plain-desktop.ts';
import type { ProtocolSession } from './protocol-connection.ts';
import { RequestGuard } from './request-guard.ts';
import { Thumbnails } from './thumbnails.ts';
import { UnseenDesktop } from './unseen-desktop.ts';
import { WindowPlace } from './window-place.ts';
import { readWindowScripts } from './window-scripts.ts';
import { X11Desktop } from './x11-desktop.ts';
import { Zoom } from './zoom.ts';

export interface EngineOptions {
  readonly applicationName: string;
  readonly os: OsFamily;
  readonly addresses: PageAddresses;
  /** The folder with the built page scripts. */
  readonly scripts: string;
  readonly channels: Channels;
  readonly schemes: OwnSchemes;
  readonly start: StartOptions;
  readonly menu: ApplicationMenu;
  readonly spelling: Spelling;
}

interface GuardedBrowser extends LaunchedBrowser {
  readonly guard: RequestGuard;
  /** Settles when nothing can slip past the rules any more. */
  readonly guarded: Promise<unknown>;
  /** The window that the browser came with, until somebody opens one. */
  spare: HeldPage | undefined;
}

interface HeldPage {
  readonly page: Promise<BrowserPage>;
  readonly window: Promise<HeldWindow>;
}

export class WindowEngine {
  readonly #options: EngineOptions;
  readonly #launcher: BrowserLauncher;
  readonly #server: PageServer;
  readonly #desktop: Desktop;
  readonly #scripts: ReturnType<typeof readWindowScripts>;
  readonly #windows = new Set<ChromiumWindow>();
  readonly #thumbnails = new Thumbnails(async () => (await this.#runningBrowser()).browser);
  readonly #zoom = new Zoom(() => this.#openHelper());
  /** Pages that nobody sees, which help the windows. */
  readonly #helpers = new Set<string>();
  /** The user has opened the browser's tools for developers. */
  #inspected = false;
  #browser: Promise<GuardedBrowser>;
  #lastId = 0;
  #theme: Theme = 'system';
  #stopped = false;

  constructor(launcher: BrowserLauncher, first: Promise<LaunchedBrowser>, options: EngineOptions) {
    this.#options = options;
    this.#launcher = launcher;
    const { addresses, schemes, start } = options;
    this.#server = new PageServer({
      addresses,
      schemes,
      headersOf: url => this.#headersOf(url),
      onRefusedHost: start.onRefusedHost,
    });
    launcher.port.answerWith(connection => this.#server.answer(connection));
    this.#desktop = desktopFor(options);
    this.#scripts = readWindowScripts(options.scripts);
    this.#browser = this.#guard(first);
    // Whoever opens a window hears of a failure.
    for (const promise of [this.#scripts, this.#browser]) promise.catch(() => {});
  }

  get windows(): readonly ChromiumWindow[] {
    return [...this.#windows];
  }

  async openWindow(options: WindowOptions): Promise<ChromiumWindow> {
    const guarded = await this.#runningBrowser();
    const held = guarded.spare ?? this.#openPage(guarded);
    guarded.spare = undefined;
    const [page, heldWindow, scripts] = await Promise.all([
      held.page,
      held.window,
      this.#scripts,
      guarded.guarded,
    ]);
    this.#lastId += 1;
    const { browser } = guarded;
    const window = new ChromiumWindow({
      id: this.#lastId,
      browser,
      page,
      place: await WindowPlace.of(browser.protocol, page, heldWindow),
      channels: this.#options.channels,
      desktop: this.#desktop,
      surroundings: {
        addresses: this.#options.addresses,
        server: this.#server,
        scripts,
        permissions: this.#options.start.permissions,
        frameless: this.#desktop.frameless,
      },
      options,
      spelling: this.#options.spelling,
      onKeys: (window, keys) => this.#options.menu.press(keys, action => this.#act(window, action)),
    });
    if (this.#theme !== 'system') window.setTheme(this.#theme);
    this.#windows.add(window);
    window.events.subscribe(({ type }) => {
      if (type === 'closed') this.#windows.delete(window);
    });
    // The page may load meanwhile. A window that goes by then has no place.
    Promise.all([
      heldWindow.setMinimumSize(options.minimumWidth, options.minimumHeight),
      window.setBounds(options.bounds),
    ]).catch(() => {});
    return window;
  }

  #act(window: ChromiumWindow, action: WindowAction): void {
    if (action === 'full-screen') window.toggleFullScreen();
    else if (action === 'minimize') window.minimize();
    else if (action === 'zoom-window') window.toggleMaximized();
    else if (action === 'developer-tools') {
      this.#inspected = true;
      window.openDeveloperTools();
    } else {
      const fail = (error: unknown) => console.error('the windows keep their size', error);
      this.#zoom.change(action).catch(fail);
    }
  }

  async #openHelper(): Promise<ProtocolSession> {
    const { page, window } = this.#openPage(await this.#runningBrowser());
    const [{ targetId, session }] = await Promise.all([page, window]);
    this.#helpers.add(targetId);
    return session;
  }

  async screens(): Promise<Screens> {
    return this.#desktop.screens();
  }

  /** How the browser calls itself where people see it. */
  async userAgent(): Promise<string> {
    const { browser } = await this.#runningBrowser();
    const { userAgent } = await browser.protocol.send('Browser.getVersion');
    return userAgent.replace('Headless', '');
  }

  /** How many pixels of the screen make one of a page that isn't zoomed. */
  async scale(): Promise<number> {
    const [window] = this.windows;
    return Number((await window?.devtools.evaluate('devicePixelRatio')) ?? 1);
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

  async processes(): Promise<readonly number[]> {
    return (await this.#browser).browser.processes();
  }

  async thumbnail(file: string, height: number): Promise<string | null> {
    return this.#thumbnails.make(file, height);
  }

  /** Takes in the schemes that have been registered since. */
  async followSchemes(): Promise<void> {
    const { guard } = await this.#browser;
    await guard.watch(this.#options.schemes.names);
  }

  async stop(): Promise<void> {
    this.#stopped = true;
    for (const window of this.windows) window.destroy();
    const guarded = await this.#browser.catch(() => undefined);
    await guarded?.browser.end();
    this.#launcher.port.close();
    this.#server.close();
    this.#desktop.close();
  }

  /** The browser ends with its last window, and comes back for the next one. */
  async #runningBrowser(): Promise<GuardedBrowser> {
    if (this.#stopped) throw new Error('the shell has been stopped');
    const known = this.#browser;
    if ((await known).browser.running) return known;
    if (this.#browser === known) this.#browser = this.#guard(this.#launcher.launch());
    return this.#browser;
  }

  async #guard(launched: Promise<LaunchedBrowser>): Promise<GuardedBrowser> {
    const { browser, token } = await launched;
    const { addresses, schemes } = this.#options;
    const guard = new RequestGuard(browser.protocol, {
      mayOpen: (frame, address) => this.#mayOpen(browser, frame, address),
      headersOf: url => (addresses.isOurs(url) ? [] : this.#headersOf(url)),
      servedAt: url => schemes.servedAt(url),
    });
    const guarded = Promise.all([
      guard.watch(schemes.names),
      refuseAllPermissions(browser.protocol),
    ]);
    guarded.catch(() => {});
    return { browser, token, guard, guarded, spare: this.#hold(token, browser.firstPage) };
  }

  #openPage({ browser }: GuardedBrowser): HeldPage {
    const token = randomUUID();
    return this.#hold(token, browser.openPage(this.#options.addresses.blankPage(token)));
  }

  #hold(token: string, page: Promise<BrowserPage>): HeldPage {
    const window = this.#desktop.hold(token, page);
    window.catch(() => {});
    page.then(
      ({ session }) => turnOnPageEvents(session),
      () => {},
    );
    return { page, window };
  }

  #mayOpen(browser: Browser, frame: string, address: string): boolean {
    if (this.#options.addresses.isBlankPage(address) || this.#helpers.has(frame)) return true;
    if (this.#inspected && address.startsWith('devtools://devtools/bundled/')) return true;
    const { windows } = this;
    const window = windows.find(window => window.containsFrame(frame));
    if (window) return window.mayOpen(frame, address);
    // Pages of other origins keep the frames in them to themselves: there every window has to agree.
    return !browser.isPage(frame) && windows.every(window => window.mayOpen(frame, address));
  }

  #headersOf(address: string): [string, string][] {
    const { addresses, schemes, start } = this.#options;
    const headers = start.pageHeaders(addresses.toCaller(address));
    return Object.entries(headers).map(([name, value]) => [name, schemes.allowedBy(value)]);
  }
}

function desktopFor({ os, applicationName, start }: EngineOptions): Desktop {
  if (start.unseen) return new UnseenDesktop();
  return os === 'linux' ? new X11Desktop(applicationName, process.env.DISPLAY) : new PlainDesktop();
}
