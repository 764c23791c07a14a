/** A window of the application: one page of the browser in a window of its own. */
import { Emitter } from '../../shared/emitter.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type { GuestChange, GuestInput } from '../page/guest-messages.ts';
import type { FramePlace } from '../page/messages.ts';
import {
  PageLoadError,
  type Rectangle,
  type ShellWindow,
  type Theme,
  type WindowEvent,
  type WindowOptions,
  type WindowState,
} from '../shell.ts';
import type { Spelling } from '../system/spelling/spelling.ts';
import type { PageAddresses } from './addresses.ts';
import type { Browser, BrowserPage } from './browser.ts';
import type { Channels } from './channels.ts';
import type { Desktop } from './desktop.ts';
import { pathOfFile } from './file-paths.ts';
import { loadError } from './load-errors.ts';
import { type BridgeCall, PageBridge } from './page-bridge.ts';
import { PageFrames } from './page-frames.ts';
import { PageLoader } from './page-loading.ts';
import { PagePreparation, type PageSurroundings } from './page-preparation.ts';
import { reportPageErrors } from './page-reports.ts';
import { setPageTheme } from './page-theme.ts';
import type { ProtocolEvents } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';
import { editText, TextMenu } from './text-menu.ts';
import type { WindowPlace } from './window-place.ts';
import { BRIDGE_WORLD, installInFrames } from './window-scripts.ts';

export interface WindowParts {
  readonly id: number;
  readonly browser: Browser;
  readonly page: BrowserPage;
  readonly place: WindowPlace;
  readonly channels: Channels;
  readonly desktop: Desktop;
  readonly surroundings: PageSurroundings;
  readonly options: WindowOptions;
  readonly spelling: Spelling;
  /** The user pressed what may be a shortcut of the menu. */
  readonly onKeys: (window: ChromiumWindow, keys: string) => void;
}

/** A page that draws nothing is shown as well, a moment after it has loaded. */
const DRAWING_LIMIT_MS = 300;

export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  readonly events = new Emitter<WindowEvent>();
  /** Drives the page directly: for tests, and for people who look for a fault. */
  readonly devtools: ProtocolSession;
  readonly #parts: WindowParts;
  readonly #addresses: PageAddresses;
  readonly #frames: PageFrames;
  readonly #bridge: PageBridge;
  readonly #textMenu: TextMenu;
  readonly #loader: PageLoader;
  readonly #preparation: PagePreparation;
  readonly #guests = new Map<number, (input: GuestInput) => void>();
  #ready = false;
  #closed = false;
  /** Somebody wanted it closed. */
  #leaving = false;

  constructor(parts: WindowParts) {
    const { browser, page, place, surroundings, options } = parts;
    const { session, targetId } = page;
    this.id = parts.id;
    this.devtools = session;
    this.#parts = parts;
    this.#addresses = surroundings.addresses;
    this.#frames = new PageFrames(session, targetId, BRIDGE_WORLD);
    this.#bridge = new PageBridge(session, this.#frames, surroundings.server, call =>
      this.#hear(call),
    );
    this.#textMenu = this.textMenuFor(
      command => editText(session, command),
      word => this.#bridge.send({ kind: 'replace-word', word }),
    );
    this.#loader = new PageLoader(session);
    this.#preparation = new PagePreparation(surroundings, browser, page, options);
    installInFrames(session, surroundings.scripts, keys => parts.onKeys(this, keys));
    place.events.subscribe(type => {
      if (type === 'maximized' || type === 'unmaximized') {
        this.#bridge.send({ kind: 'maximized', maximized: place.state.maximized });
      }
      this.events.emit({ type });
    });
    reportPageErrors(session, this.#frames, this.events);
    this.#followPage();
  }

  get closed(): boolean {
    return this.#closed;
  }

  get state(): WindowState {
    return this.#parts.place.state;
  }

  get x11Window(): number | undefined {
    return this.#parts.place.x11Window;
  }

  async load(url: string): Promise<void> {
    const address = this.#addresses.toBrowser(url);
    try {
      await this.#loader.load(address, () => this.#preparation.prepareFor(address));
      // There is no way back to what the window showed before.
      this.devtools.tell('Page.resetNavigationHistory');
    } catch (error) {
      const failure = error instanceof PageLoadError ? error : loadError(messageOf(error));
      const { errno: code, message: description } = failure;
      this.events.emit({ type: 'load-failed', code, description });
      throw failure;
    }
  }

  send(channel: string, payload?: unknown): void {
    if (!this.#closed) this.#bridge.send({ kind: 'send', channel, payload });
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

  toggleMaximized(): void {
    if (this.state.maximized) this.unmaximize();
    else this.maximize();
  }

  toggleFullScreen(): void {
    const state = this.state.fullScreen ? 'normal' : 'fullscreen';
    this.#change(place => place.setState(state));
  }

  /** In a window of the browser's own. */
  openDeveloperTools(): void {
    const { browser, page } = this.#parts;
    browser.protocol.tell('Target.openDevTools', { targetId: page.targetId });
  }

  async setBounds(bounds: Rectangle): Promise<void> {
    await this.#parts.place.setBounds(bounds);
  }

  close(): void {
    // The window counts as closed only when its page has gone: that may have something to save.
    if (!this.#parts.options.mayClose()) return;
    this.#leaving = true;
    this.#parts.browser.closePage(this.#parts.page);
  }

  destroy(): void {
    this.#leaving = true;
    this.#parts.browser.closePage(this.#parts.page);
    this.#onEnd();
  }

  /** The window's menu of texts, for one that may lie in another page. */
  textMenuFor(edit: (command: string) => void, replace: (word: string) => void): TextMenu {
    const { spelling, options } = this.#parts;
    return new TextMenu(edit, spelling, options.textMenu, replace);
  }

  /** Draws a guest page; `hear` is told what the user does to it there. */
  showGuest(guest: number, hear: (input: GuestInput) => void): (change: GuestChange) => void {
    this.#guests.set(guest, hear);
    return change => {
      if (this.#closed) return;
      this.#bridge.send({ kind: 'guest', guest, change });
      if (change.type === 'gone') this.#guests.delete(guest);
    };
  }

  setTheme(theme: Theme): void {
    setPageTheme(this.devtools, theme);
  }

  containsFrame(frame: string): boolean {
    return frame === this.#parts.page.targetId || this.#frames.contains(frame);
  }

  /** What the browser asks before a frame of the page goes anywhere. */
  mayOpen(frame: string, address: string): boolean {
    const main = frame === this.#parts.page.targetId;
    if (main && address === this.#loader.address?.replace(/#.*/, '')) return true;
    return this.#parts.options.mayNavigate(this.#addresses.toCaller(address), main);
  }

  /** A window may go at any moment, and then nothing is left to change. */
  #change(change: (place: WindowPlace) => Promise<void>): void {
    change(this.#parts.place).catch(error => {
      if (!this.#closed) console.error('a window could not be changed', error);
    });
  }

  #followPage(): void {
    const { browser, page, options } = this.#parts;
    const { session, targetId } = page;
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId === targetId && this.#showsPage) this.#onPageStep(name);
    });
    session.on('Page.windowOpen', ({ url }) => options.onNewWindow(this.#addresses.toCaller(url)));
    session.on('Page.javascriptDialogOpening', dialog => this.#answerDialog(dialog));
    browser.protocol.on('Target.targetCrashed', ({ targetId: id, status, errorCode }) => {
      if (id === targetId) this.#onCrash(status, errorCode);
    });
    browser.protocol.on('Target.targetDestroyed', ({ targetId: id }) => {
      // What it said last, such as a text to save, still comes from an open window.
      if (id === targetId) void this.#bridge.heard().then(() => this.#onEnd());
    });
    void browser.ended.then(() => this.#onEnd(!this.#leaving));
  }

  /** What comes back, or the failure, is the answer to those who wait for one. */
  #hear({ message, frame, context }: BridgeCall): unknown {
    const { channels, options } = this.#parts;
    const url = this.#addresses.toCaller(frame.url);
    const sender = { window: this, mainFrame: frame.main, url };
    switch (message.kind) {
      case 'send':
        return channels.tell(sender, message.channel, message.payload);
      case 'ask':
        return channels.ask(sender, message.channel, message.payload);
      case 'locate':
        return pathOfFile(this.devtools, context, message.id);
      case 'place':
        return this.#framePlace(message.bounds);
      case 'pointer':
        return this.#parts.desktop.pointer();
      case 'new-window':
        return options.onNewWindow(this.#addresses.toCaller(message.url));
      case 'close':
        return this.close();
      case 'toggle-maximized':
        return this.toggleMaximized();
      case 'menu':
        return this.#textMenu.open(message.place);
      case 'choose':
        return this.#textMenu.choose(message.entry);
      case 'guest':
        return frame.main && this.#guests.get(message.guest)?.(message.input);
      case 'keys':
        return this.#parts.onKeys(this, message.keys);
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
    return url.startsWith('http') && !this.#addresses.isBlankPage(url);
  }

  #onPageStep(name: string): void {
    if (name === 'firstContentfulPaint') this.#beReady();
    if (name !== 'load') return;
    this.#bridge.onPageLoaded();
    this.events.emit({ type: 'loaded' });
    setTimeout(() => this.#beReady(), DRAWING_LIMIT_MS).unref();
  }

  /** Once only: a page that loads again may be hidden on purpose. */
  #beReady(): void {
    if (this.#ready || this.#closed) return;
    this.#ready = true;
    this.events.emit({ type: 'ready-to-show' });
  }

  /** The browser asks for a page's leave to go, which is the application's to give. */
  #answerDialog({ type, hasBrowserHandler }: ProtocolEvents['Page.javascriptDialogOpening']): void {
    if (type === 'beforeunload') {
      const loading = this.#loader.address !== undefined;
      const accept = this.#closed || loading || this.#parts.options.mayClose();
      this.#leaving ||= accept && !loading;
      this.devtools.tell('Page.handleJavaScriptDialog', { accept });
    } else if (!hasBrowserHandler) {
      this.devtools.tell('Page.handleJavaScriptDialog', { accept: false });
    }
  }

  #onCrash(reason: string, exitCode: number): void {
    this.#loader.interrupt('the page has crashed');
    this.#bridge.onPageGone();
    this.events.emit({ type: 'page-gone', reason, exitCode });
  }

  #onEnd(lost = false): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#loader.interrupt('the window has been closed');
    this.events.emit({ type: 'closed', lost });
  }
}
