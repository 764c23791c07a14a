/** What runs while the application has windows: the browser, and the server of its pages. */
import { mkdir } from 'node:fs/promises';
import type { OsFamily, Screens, StartOptions, WindowOptions } from '../shell.ts';
import { PageAddresses } from './addresses.ts';
import { Browser, type BrowserPage } from './browser.ts';
import type { Channels } from './channels.ts';
import { ChromiumWindow } from './chromium-window.ts';
import { PageServer } from './page-server.ts';
import { UnseenDesktop } from './window-holder.ts';
import { WindowPlace } from './window-place.ts';
import { readWindowScripts } from './window-scripts.ts';

export interface EngineOptions {
  readonly applicationName: string;
  readonly os: OsFamily;
  readonly program: () => string;
  /** The browser's own folder. */
  readonly folder: string;
  readonly scripts: string;
  readonly channels: Channels;
  readonly start: StartOptions;
}

export class WindowEngine {
  readonly #options: EngineOptions;
  readonly #addresses: PageAddresses;
  readonly #server: PageServer;
  readonly #scripts: ReturnType<typeof readWindowScripts>;
  readonly #browser: Promise<Browser>;
  readonly #desktop = new UnseenDesktop();
  readonly #windows = new Set<ChromiumWindow>();
  #lastId = 0;

  constructor(options: EngineOptions) {
    this.#options = options;
    this.#addresses = new PageAddresses(options.applicationName);
    this.#server = new PageServer(this.#addresses, options.start.pageHeaders);
    this.#scripts = readWindowScripts(options.scripts);
    this.#browser = this.#startBrowser();
    // Whoever opens a window hears of a failure.
    for (const promise of [this.#scripts, this.#browser]) promise.catch(() => {});
  }

  /** Settles once the browser's process has been started, or could not be. */
  async launched(): Promise<void> {
    await this.#browser.catch(() => {});
  }

  get windows(): readonly ChromiumWindow[] {
    return [...this.#windows];
  }

  async openWindow(options: WindowOptions): Promise<ChromiumWindow> {
    const [browser, scripts] = await Promise.all([this.#browser, this.#scripts]);
    this.#lastId += 1;
    const id = this.#lastId;
    const page = await (id === 1
      ? browser.firstPage
      : browser.openPage(this.#server.blankPage(String(id))));
    const window = new ChromiumWindow({
      id,
      browser,
      page,
      place: await this.#placeOf(browser, page),
      server: this.#server,
      addresses: this.#addresses,
      channels: this.#options.channels,
      scripts,
      options,
    });
    await window.setBounds(options.bounds);
    this.#windows.add(window);
    window.events.subscribe(({ type }) => {
      if (type === 'closed') this.#windows.delete(window);
    });
    return window;
  }

  async screens(): Promise<Screens> {
    const primary = { x: 0, y: 0, width: 1920, height: 1080 };
    return { workAreas: [primary], primary };
  }

  async stop(): Promise<void> {
    const browser = await this.#browser.catch(() => undefined);
    await browser?.end();
    this.#server.close();
  }

  async #startBrowser(): Promise<Browser> {
    const { os, program, folder, start } = this.#options;
    const [port] = await Promise.all([
      this.#server.listen(),
      mkdir(folder, { recursive: true, mode: 0o700 }),
    ]);
    return new Browser(program(), {
      os,
      folder,
      domain: this.#addresses.domain,
      port,
      unseen: start.unseen,
      superuser: process.getuid?.() === 0,
      firstPage: this.#server.blankPage('1'),
    });
  }

  async #placeOf(browser: Browser, { targetId }: BrowserPage): Promise<WindowPlace> {
    const { windowId } = await browser.protocol.send('Browser.getWindowForTarget', { targetId });
    return new WindowPlace(browser.protocol, windowId, this.#desktop.hold());
  }
}
