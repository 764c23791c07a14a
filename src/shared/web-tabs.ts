/** The user's own pages of the web, which a window shows beside a task: what its page says of them, and hears. */

export interface WebTabsApi {
  /** Opens an address in a page of its own, unseen; gives its number. Only web addresses and previews open. */
  open(url: string): Promise<number>;
  /** Shows one of this window's pages at a place in CSS pixels and parks the others; null parks them all. */
  attach(id: number | null, bounds: TabBounds | null): void;
  act(id: number, action: WebTabAction): Promise<void>;
  onEvent(listener: (event: WebTabEvent) => void): () => void;
}

/** Where a window's page leaves room for one, in CSS pixels. */
export interface TabBounds {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export type WebTabAction =
  | { readonly kind: 'navigate'; readonly url: string }
  | { readonly kind: 'back' | 'forward' | 'reload' | 'stop' | 'close' };

export type WebTabEvent =
  | { readonly type: 'updated'; readonly id: number; readonly tab: WebTabState }
  /** Also when it has ended by itself. */
  | { readonly type: 'closed'; readonly id: number };

export interface WebTabState {
  readonly url: string;
  readonly title: string;
  readonly loading: boolean;
  readonly canGoBack: boolean;
  readonly canGoForward: boolean;
}
