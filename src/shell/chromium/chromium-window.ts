/** A window of the application: one page of the browser in a window of its own. */
import { Emitter } from '../../shared/emitter.ts';
import { messageOf } from '../../shared/message-of.ts';
import type { FramePlace } from '../page/messages.ts';
import {
  PageLoadError,
  type PagePermission,
  type Rectangle,
  type ShellWindow,
  type Theme,
  type WindowEvent,
  type WindowOptions,
  type WindowState,
} from '../shell.ts';
import type { PageAddresses } from './addresses.ts';
import type { Browser, BrowserPage } from './browser.ts';
import type { Channels } from './channels.ts';
import { pathOfFile } from './file-paths.ts';
import { type BridgeCall, PageBridge } from './page-bridge.ts';
import { PageFrames } from './page-frames.ts';
import { loadFailure, openPage } from './page-loading.ts';
import { reportPageErrors } from './page-reports.ts';
import type { PageServer } from './page-server.ts';
import { setBackground, setPageTheme } from './page-theme.ts';
import { grantPermissions } from './permissions.ts';
import type { ProtocolEvents } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';
import type { WindowPlace } from './window-place.ts';
import { BRIDGE_WORLD, installScripts, type WindowScripts } from './window-scripts.ts';

export interface WindowParts {
  readonly id: number;
  readonly browser: Browser;
  readonly page: BrowserPage;
  readonly place: WindowPlace;
  readonly server: PageServer;
  readonly addresses: PageAddresses;
  readonly channels: Channels;
  readonly permissions: readonly PagePermission[];
  readonly scripts: WindowScripts;
  readonly frameless: boolean;
  readonly options: WindowOptions;
}

export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  readonly events = new Emitter<WindowEvent>();
  /** Drives the page directly: for tests, and for people who look for a fault. */
  readonly devtools: ProtocolSession;
  readonly #parts: WindowParts;
  readonly #frames: PageFrames;
  readonly #bridge: PageBridge;
  readonly #gone = Promise.withResolvers<never>();
  #uninstall: (() => Promise<void>) | undefined;
  /** The address that `load` is opening. */
  #opening: string | undefined;
  #closed = false;

  constructor(parts: WindowParts) {
    const { browser, page, place, server, addresses, options } = parts;
    const { session, targetId } = page;
    this.id = parts.id;
    this.devtools = session;
    this.#parts = parts;
    // Whoever waits for a page hears of the window's end here; else nobody has to.
    this.#gone.promise.catch(() => {});
    this.#frames = new PageFrames(session, targetId, BRIDGE_WORLD);
    this.#bridge = new PageBridge(session, this.#frames, server.parcels, call => this.#hear(call));
    place.events.subscribe(type => this.events.emit({ type }));
    reportPageErrors(session, this.#frames, this.events);
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId === targetId && this.#showsPage) this.#onPageStep(name);
    });
    session.on('Page.windowOpen', ({ url }) => options.onNewWindow(addresses.toCaller(url)));
    session.on('Page.javascriptDialogOpening', dialog => this.#answerDialog(dialog));
    browser.protocol.on('Target.targetCrashed', ({ targetId: id, status, errorCode }) => {
      if (id === targetId) this.#onCrash(status, errorCode);
    });
    browser.protocol.on('Target.targetDestroyed', ({ targetId: id }) => {
      if (id === targetId) this.#onEnd();
    });
    void browser.ended.then(() => this.#onEnd());
  }

  get closed(): boolean {
    return this.#closed;
  }

  get state(): WindowState {
    return this.#parts.place.state;
  }

  async load(url: string): Promise<void> {
    const { page, addresses } = this.#parts;
    const address = addresses.toBrowser(url);
    this.#opening = address;
    try {
      await this.#prepareFor(address);
      await Promise.race([openPage(page.session, address), this.#gone.promise]);
      // There is no way back to what the window showed before.
      page.session.tell('Page.resetNavigationHistory');
    } catch (error) {
      const failure = error instanceof PageLoadError ? error : new PageLoadError(messageOf(error));
      this.events.emit(loadFailure(failure.message));
      throw failure;
    } finally {
      if (this.#opening === address) this.#opening = undefined;
    }
  }

  send(channel: string, payload?: unknown): void {
    if (!this.#closed) this.#bridge.send(channel, payload);
  }

  show(): void {
    this.#change(place => place.show());
  }

  hide(): void {
    this.#change(place => place.hide());
  }

  focus(): void {
    this.#change(place => place.activate());
  }

  minimize(): void {
    this.#change(place => place.setState('minimized'));
  }

  restore(): void {
    if (this.state.minimized) this.#change(place => place.setState('normal'));
  }

  maximize(): void {
    this.#change(place => place.setState('maximized'));
  }

  unmaximize(): void {
    if (this.state.maximized) this.#change(place => place.setState('normal'));
  }

  async setBounds(bounds: Rectangle): Promise<void> {
    await this.#parts.place.setBounds(bounds);
  }

  close(): void {
    if (this.#parts.options.mayClose()) this.destroy();
  }

  destroy(): void {
    this.#parts.browser.closePage(this.#parts.page);
    this.#onEnd();
  }

  setTheme(theme: Theme): void {
    setPageTheme(this.devtools, theme);
  }

  containsFrame(frame: string): boolean {
    return frame === this.#parts.page.targetId || this.#frames.contains(frame);
  }

  /** What the browser asks before a frame of the page goes anywhere. */
  mayOpen(frame: string, address: string): boolean {
    const { page, options, addresses } = this.#parts;
    const main = frame === page.targetId;
    if (main && address === this.#opening?.replace(/#.*/, '')) return true;
    return options.mayNavigate(addresses.toCaller(address), main);
  }

  /** A window may go at any moment, and then nothing is left to change. */
  #change(change: (place: WindowPlace) => Promise<void>): void {
    change(this.#parts.place).catch(error => {
      if (!this.#closed) console.error('a window could not be changed', error);
    });
  }

  /** Everything that has to be there before the page's first line runs. */
  async #prepareFor(address: string): Promise<void> {
    const { browser, page, server, addresses, scripts, frameless, options, permissions } =
      this.#parts;
    const minimumSize = { width: options.minimumWidth, height: options.minimumHeight };
    const { origin } = new URL(address);
    await this.#uninstall?.();
    [this.#uninstall] = await Promise.all([
      installScripts(page.session, {
        scripts,
        bridge: options.bridge.script,
        origin,
        blankPages: addresses.blankPage(''),
        settings: {
          platform: process.platform,
          bridgeArguments: options.bridge.arguments,
          parcelAddress: server.parcelAddress(address),
          minimumSize: frameless ? minimumSize : undefined,
        },
      }),
      server.admit(browser.protocol, address),
      grantPermissions(browser.protocol, origin, permissions),
    ]);
    setBackground(page.session, options.backgroundColor);
  }

  /** What comes back, or the failure, is the answer to those who wait for one. */
  #hear({ message, frame, context }: BridgeCall): unknown {
    const { channels, addresses, options } = this.#parts;
    const sender = { window: this, mainFrame: frame.main, url: addresses.toCaller(frame.url) };
    switch (message.kind) {
      case 'send':
        return channels.tell(sender, message.channel, message.payload);
      case 'ask':
        return channels.ask(sender, message.channel, message.payload);
      case 'locate':
        return pathOfFile(this.devtools, context, message.id);
      case 'place':
        return this.#framePlace(message.bounds);
      case 'new-window':
        return options.onNewWindow(addresses.toCaller(message.url));
      case 'close':
        return this.close();
      case 'toggle-maximized':
        return this.state.maximized ? this.unmaximize() : this.maximize();
    }
  }

  async #framePlace(wanted: Rectangle | undefined): Promise<FramePlace> {
    if (wanted) await this.setBounds(wanted);
    const { bounds, normalBounds: normal, maximized } = this.state;
    return { bounds, normal, maximized };
  }

  /** Neither the empty page that a window begins with nor one that tells of a failure. */
  get #showsPage(): boolean {
    const url = this.#frames.mainUrl;
    return url.startsWith('http') && !this.#parts.addresses.isBlankPage(url);
  }

  #onPageStep(name: string): void {
    if (name === 'load') this.events.emit({ type: 'loaded' });
    if (name === 'firstContentfulPaint') this.events.emit({ type: 'ready-to-show' });
  }

  /** The browser asks for a page's leave to go, which is the application's to give. */
  #answerDialog({ type, hasBrowserHandler }: ProtocolEvents['Page.javascriptDialogOpening']): void {
    if (type === 'beforeunload') {
      const accept = this.#closed || this.#opening !== undefined || this.#parts.options.mayClose();
      this.devtools.tell('Page.handleJavaScriptDialog', { accept });
    } else if (!hasBrowserHandler) {
      this.devtools.tell('Page.handleJavaScriptDialog', { accept: false });
    }
  }

  #onCrash(reason: string, exitCode: number): void {
    this.#gone.reject(new PageLoadError('the page has crashed'));
    this.#bridge.forgetKept();
    this.events.emit({ type: 'page-gone', reason, exitCode });
  }

  #onEnd(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#gone.reject(new PageLoadError('the window has been closed'));
    this.events.emit({ type: 'closed' });
  }
}
