/** A window of the application: one page of the browser in a window of its own. */
import { Emitter } from '../../shared/emitter.ts';
import { messageOf } from '../../shared/message-of.ts';
import {
  PageLoadError,
  type Rectangle,
  type ShellWindow,
  type WindowEvent,
  type WindowOptions,
  type WindowState,
} from '../shell.ts';
import type { PageAddresses } from './addresses.ts';
import type { Browser, BrowserPage } from './browser.ts';
import type { Channels } from './channels.ts';
import { type BridgeCall, PageBridge } from './page-bridge.ts';
import { PageFrames } from './page-frames.ts';
import { loadFailure, openPage } from './page-loading.ts';
import { reportPageErrors } from './page-reports.ts';
import type { PageServer } from './page-server.ts';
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
  readonly scripts: WindowScripts;
  readonly options: WindowOptions;
}

export class ChromiumWindow implements ShellWindow {
  readonly id: number;
  readonly events = new Emitter<WindowEvent>();
  /** Drives the page directly: for tests, and for people who look for a fault. */
  readonly devtools: ProtocolSession;
  readonly #parts: WindowParts;
  readonly #bridge: PageBridge;
  readonly #gone = Promise.withResolvers<never>();
  #uninstall: (() => Promise<void>) | undefined;
  #closed = false;

  constructor(parts: WindowParts) {
    const { session, targetId } = parts.page;
    this.id = parts.id;
    this.devtools = session;
    this.#parts = parts;
    // A page that is waited for tells of its end; else nobody has to hear of it here.
    this.#gone.promise.catch(() => {});
    const frames = new PageFrames(session, targetId, BRIDGE_WORLD);
    this.#bridge = new PageBridge(session, frames, parts.server.parcels, call => this.#hear(call));
    reportPageErrors(session, frames, this.events);
    parts.place.events.subscribe(type => this.events.emit({ type }));
    session.on('Page.lifecycleEvent', ({ frameId, name }) => {
      if (frameId === targetId && name === 'firstContentfulPaint') {
        this.events.emit({ type: 'ready-to-show' });
      }
    });
    parts.browser.protocol.on('Target.targetDestroyed', ({ targetId: id }) => {
      if (id === targetId) this.#end();
    });
    void parts.browser.ended.then(() => this.#end());
    session.tell('Page.enable');
    session.tell('Page.setLifecycleEventsEnabled', { enabled: true });
    session.tell('Runtime.enable');
  }

  get closed(): boolean {
    return this.#closed;
  }

  get state(): WindowState {
    return this.#parts.place.state;
  }

  async load(url: string): Promise<void> {
    const { page, server, addresses, browser } = this.#parts;
    try {
      const address = addresses.toBrowser(url);
      const cookies = [server.secretCookie(address)];
      await Promise.all([
        this.#installScripts(address),
        browser.protocol.send('Storage.setCookies', { cookies }),
      ]);
      await Promise.race([openPage(page.session, address), this.#gone.promise]);
      this.events.emit({ type: 'loaded' });
    } catch (error) {
      this.events.emit(loadFailure(messageOf(error)));
      throw error instanceof PageLoadError ? error : new PageLoadError(messageOf(error));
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
    this.#end();
  }

  /** A window may go at any moment, and then nothing is left to change. */
  #change(change: (place: WindowPlace) => Promise<void>): void {
    change(this.#parts.place).catch(error => {
      if (!this.#closed) console.error('a window could not be changed', error);
    });
  }

  async #installScripts(address: string): Promise<void> {
    const { page, server, scripts, options } = this.#parts;
    await this.#uninstall?.();
    this.#uninstall = await installScripts(page.session, {
      scripts,
      bridge: options.bridge.script,
      origin: new URL(address).origin,
      settings: {
        platform: process.platform,
        bridgeArguments: options.bridge.arguments,
        parcelAddress: server.parcelAddress(address),
      },
    });
  }

  #hear({ message, frame, context }: BridgeCall): void {
    const { channels, addresses, options } = this.#parts;
    const sender = { window: this, mainFrame: frame.main, url: addresses.toCaller(frame.url) };
    switch (message.kind) {
      case 'send':
        channels.tell(sender, message.channel, message.payload);
        break;
      case 'ask': {
        const { id, channel, payload } = message;
        channels.ask(sender, channel, payload).then(
          value => this.#bridge.answer(context, { kind: 'answer', id, value }),
          error => this.#bridge.answer(context, { kind: 'failure', id, message: messageOf(error) }),
        );
        break;
      }
      case 'locate':
        break;
      case 'new-window':
        options.onNewWindow(message.url);
    }
  }

  #end(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#gone.reject(new Error('the window has been closed'));
    this.events.emit({ type: 'closed' });
  }
}
