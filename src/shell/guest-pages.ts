/** Pages of the web beside the application's own: what agents browse, and what the user opens next to a task. */
import type { Emitter } from '../shared/emitter.ts';
import type { DesktopShell, Rectangle, RequestHandler, ShellWindow } from './shell.ts';

/** A desktop shell that can show the web. */
export interface BrowsingShell extends DesktopShell {
  /** Nothing of it starts before its first page. */
  guestPartition(options: GuestPartitionOptions): GuestPartition;
}

/**
 * Cookies and storage that guest pages share, and the one road on which they reach anybody. What
 * they load, connect to or send has passed `rules`: no request, socket or packet goes around them.
 */
export interface GuestPartition {
  openPage(options: GuestPageOptions): Promise<GuestPage>;
  /** Cuts all connections and, with `wipe`, forgets everything that pages have stored. Its pages must be closed. */
  close(options: { readonly wipe: boolean }): Promise<void>;
}

export interface GuestPartitionOptions {
  /** The same name is the same partition; stored ones keep their storage between runs. */
  readonly name: string;
  readonly stored: boolean;
  readonly rules: GuestRules;
  /** Schemes of the application's own that its pages may load, by their names. */
  readonly schemes: Readonly<Record<string, RequestHandler>>;
}

export interface GuestRules {
  /** Asked anew for each request, and for what flows on an open connection: a changed answer holds at once. */
  route(address: URL): GuestRoute;
}

/** "system" is the way of the system's own proxy settings; "direct" goes to that very host. */
export type GuestRoute = 'refused' | 'direct' | 'system' | GuestProxy;

/** A proxy of this computer. */
interface GuestProxy {
  readonly port: number;
  readonly user: string;
  readonly password: string;
}

export interface GuestPageOptions {
  /** The size it is laid out in until it is first seen. */
  readonly width: number;
  readonly height: number;
  /** Where the page, or one of its frames, may go. Everything else is left undone in silence. */
  readonly mayNavigate: (url: string, mainFrame: boolean) => boolean;
  /** The page asked for a new window; it never gets one. */
  readonly onNewWindow: (url: string) => void;
  /** A style sheet for each of its documents. */
  readonly style?: string;
}

/** It runs at full speed, seen or unseen, gets no permission and downloads nothing. */
export interface GuestPage {
  /** Never used again in this run. */
  readonly id: number;
  readonly state: GuestPageState;
  /** Also when the page has ended by itself. */
  readonly closed: boolean;
  readonly events: Emitter<GuestPageEvent>;
  readonly devtools: DevToolsChannel;

  /** Settles when the page has loaded; fails with `PageLoadError`, which bears the browser's error number. */
  load(url: string): Promise<void>;
  back(): void;
  forward(): void;
  reload(): void;
  stop(): void;

  /** What it shows now, as a PNG file in device pixels; fails where nothing was drawn yet. */
  picture(): Promise<Uint8Array>;
  /**
   * Draws the page over a window's own, at a place in CSS pixels of that window's page, and gives it
   * the pointer there and, once it was clicked, the keys. It leaves the place that it had before.
   */
  attach(window: ShellWindow, bounds: Rectangle): void;
  /** Takes it out of its window; it goes on unseen, in the size that it had. */
  park(): void;
  resize(width: number, height: number): void;
  close(): Promise<void>;
}

export interface GuestPageState {
  readonly url: string;
  readonly title: string;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
}

export type GuestPageEvent =
  | { readonly type: 'changed'; readonly state: GuestPageState }
  /** The main frame goes to another document. */
  | { readonly type: 'navigating'; readonly url: string }
  | { readonly type: 'load-failed'; readonly code: number; readonly url: string }
  | { readonly type: 'closed' };

/** The DevTools protocol, limited to one page. */
export interface DevToolsChannel {
  send(method: string, params?: object): Promise<Readonly<Record<string, unknown>>>;
  /** Gives the function that ends the subscription. */
  on(listener: (method: string, params: Readonly<Record<string, unknown>>) => void): () => void;
}
