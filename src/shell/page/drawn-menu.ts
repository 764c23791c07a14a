/** What the menu of a text is made for, and what a page draws of it. */
import type { TextPlace } from '../text-place.ts';

/** As far as a page can tell it. */
export interface ClickedText extends Omit<TextPlace, 'misspelled' | 'checksSpelling'> {
  /** The word under the pointer, where it can be changed. */
  readonly word: string | undefined;
}

/** An entry of a menu as it is drawn; null is a line. */
export type DrawnItem = {
  readonly label: string;
  readonly enabled: boolean;
  readonly checked: boolean | undefined;
} | null;
