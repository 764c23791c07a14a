import type { Rectangle } from '../shell.ts';
import type { ClickedText } from './drawn-menu.ts';
import type { GuestChange, GuestInput } from './guest-messages.ts';

/** What a bridge and the shell say to each other, over a road that the page cannot use. */
export type BridgeMessage =
  | { readonly kind: 'send'; readonly channel: string; readonly payload: unknown }
  | {
      readonly kind: 'ask';
      readonly id: number;
      readonly channel: string;
      readonly payload: unknown;
    }
  /** Where is the file that waits under this number? */
  | { readonly kind: 'locate'; readonly id: number }
  /** Where does the window stand? Asked with bounds, it goes there first. */
  | { readonly kind: 'place'; readonly id: number; readonly bounds: Rectangle | undefined }
  /** What belongs into the menu of this place? */
  | { readonly kind: 'menu'; readonly id: number; readonly place: ClickedText }
  /** Where is the pointer on the screen? */
  | { readonly kind: 'pointer'; readonly id: number }
  /** Something was done to a guest page that the window shows. */
  | { readonly kind: 'guest'; readonly guest: number; readonly input: GuestInput }
  | PageWish;

/** What a page asks of its window; the application decides. */
export type PageWish =
  | { readonly kind: 'new-window'; readonly url: string }
  | { readonly kind: 'close' }
  | { readonly kind: 'toggle-maximized' }
  /** An entry of the menu that was opened last. */
  | { readonly kind: 'choose'; readonly entry: number }
  /** Keys that nobody in the page has a use for; the menu may. */
  | { readonly kind: 'keys'; readonly keys: string };

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface FramePlace {
  readonly bounds: Rectangle;
  /** Its place when it is not maximised. */
  readonly normal: Rectangle;
  readonly maximized: boolean;
}

/** An answer is none of them: it travels as the bare value, with the number of its question beside it. */
export type ShellMessage =
  | { readonly kind: 'maximized'; readonly maximized: boolean }
  /** In place of the word whose menu was opened last. */
  | { readonly kind: 'replace-word'; readonly word: string }
  | { readonly kind: 'send'; readonly channel: string; readonly payload: unknown }
  | GuestMessage
  | { readonly kind: 'failure'; readonly id: number; readonly message: string };

export interface GuestMessage {
  readonly kind: 'guest';
  readonly guest: number;
  readonly change: GuestChange;
}

/** The functions that the browser gives to the bridge's world. */
export const SHELL_FUNCTIONS = {
  post: 'shellPost',
  /** The bridge's scripts have run; from now on it hears the shell. */
  ready: 'shellReady',
} as const;

/** What the shell tells its scripts in a page; they find it as the global `shellSettings`. */
export interface HostSettings {
  readonly platform: string;
  readonly bridgeArguments: readonly string[];
  /** Where byte arrays are left and taken; absent where the page cannot reach us over HTTP. */
  readonly parcelAddress: string | undefined;
  /** How menus over the page look. */
  readonly menuStyle: string;
  /** Set for a window without a frame: then the page's side does what a frame is for. */
  readonly minimumSize: Pick<Rectangle, 'width' | 'height'> | undefined;
  /** Known to the two scripts of a document and not to its page. */
  readonly linkSecret: string;
}
