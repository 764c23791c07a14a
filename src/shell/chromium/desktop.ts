import type { Emitter } from '../../shared/emitter.ts';
import type { Point } from '../page/messages.ts';
import type { Screens } from '../shell.ts';
import type { BrowserPage } from './browser.ts';

/** What a desktop does with windows, besides placing them. */
export interface Desktop {
  /** Windows without a frame are moved and resized from within their pages. */
  readonly frameless: boolean;
  /**
   * Takes hold of the window of a page that opens with `token` in its address, and hides it. Asked
   * before the window appears, so that nobody sees it.
   */
  hold(token: string, page: Promise<BrowserPage>): Promise<HeldWindow>;
  screens(): Promise<Screens>;
  /** Where the pointer is now; undefined where only the page can tell. */
  pointer(): Promise<Point | undefined>;
  close(): void;
}

export interface HeldWindow {
  /** Its number on an X11 screen, by which other programs know it. */
  readonly x11Window?: number;
  /** The window may have been moved, resized, focused or put into another state. */
  readonly changed: Emitter<void>;
  /** Undefined where only the page can tell. */
  readonly focused: boolean | undefined;
  /** In the units of the browser. Where a page resizes its window itself, it keeps to it too. */
  setMinimumSize(width: number, height: number): Promise<void>;
  show(maximized: boolean): Promise<void>;
  hide(): Promise<void>;
  /** Brings it to the front and gives it the keyboard. */
  activate(): Promise<void>;
}
