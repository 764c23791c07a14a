/** What a window and the shell say to each other about a guest page that is drawn there. */
import type { Rectangle } from '../shell.ts';
import type { ClickedText, DrawnItem } from './drawn-menu.ts';

/** What the user does to it. Places are parts of the page's width and height, from 0 to 1. */
export type GuestInput =
  /** The latest picture stands; the next may come. */
  | { readonly type: 'drawn' }
  | GuestPointer
  | GuestKey
  /** A text that is still being put together by an input method. */
  | { readonly type: 'compose'; readonly text: string }
  | { readonly type: 'text'; readonly text: string }
  | { readonly type: 'paste'; readonly content: CopiedContent }
  /** An entry of its menu. */
  | { readonly type: 'choose'; readonly entry: number }
  | { readonly type: 'picked'; readonly value: string };

/** Its place is one in the page as the user sees it. */
export interface GuestPointer {
  readonly type: 'mousePressed' | 'mouseReleased' | 'mouseMoved' | 'mouseWheel';
  readonly x: number;
  readonly y: number;
  readonly button: 'none' | 'left' | 'middle' | 'right' | 'back' | 'forward';
  readonly buttons: number;
  readonly clickCount: number;
  readonly modifiers: number;
  readonly deltaX: number;
  readonly deltaY: number;
}

export interface GuestKey {
  readonly type: 'keyDown' | 'rawKeyDown' | 'keyUp';
  readonly key: string;
  readonly code: string;
  readonly windowsVirtualKeyCode: number;
  readonly location: number;
  readonly autoRepeat: boolean;
  readonly modifiers: number;
  readonly text?: string;
}

export interface CopiedContent {
  readonly text: string;
  readonly html: string;
}

export interface GuestPicture {
  readonly type: 'frame';
  readonly image: Uint8Array<ArrayBuffer>;
  /** The page's size in it, in CSS pixels. */
  readonly width: number;
  readonly height: number;
}

/** What becomes of it in the window. */
export type GuestChange =
  | { readonly type: 'place'; readonly bounds: Rectangle }
  | GuestPicture
  | { readonly type: 'look'; readonly cursor: string; readonly tip: string }
  | { readonly type: 'copied'; readonly content: CopiedContent }
  | { readonly type: 'menu'; readonly items: readonly DrawnItem[] }
  | { readonly type: 'pick'; readonly field: PickedField }
  | { readonly type: 'gone' };

/** A field whose choices the browser draws in a window of its own, which nobody would see. */
export interface PickedField {
  /** "select", or the type of the input. */
  readonly kind: string;
  readonly value: string;
  readonly limits: Readonly<Record<string, string>>;
  readonly options: readonly PickedOption[];
  /** Where it begins, from the pointer, and its size; parts of the page as well. */
  readonly bounds: Rectangle;
}

interface PickedOption {
  readonly label: string;
  readonly group: string;
  readonly enabled: boolean;
}

/** What the documents of a guest tell of themselves. */
export type GuestNews = { readonly type: 'title'; readonly title: string } | ShownNews;

/** What a window shows of it. */
export type ShownNews =
  | Extract<GuestChange, { type: 'look' | 'copied' | 'pick' }>
  | { readonly type: 'menu'; readonly place: ClickedText };
