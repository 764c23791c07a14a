/**
 * Marks in a transcript what is heard, and slides a pill behind the word. All of that changes the
 * elements themselves: drawn by components, thousands of phrases would be drawn with every picture.
 */
import {
  BEFORE_ALL,
  locatePlayback,
  type PlaybackPosition,
} from '../../../src/application/calls/locate-playback.ts';
import { lastStarted, type TranscriptSegment } from '../../../src/domain/calls/transcript.ts';
import { prefersReducedMotion } from '../../kit/reduced-motion.ts';

/** Parts of the box's height: nothing scrolls while the word is between the first two. */
const COMFORT = { from: 0.25, to: 0.6, target: 0.35 } as const;
/** How long our own scrolling may take. */
const SCROLL_GUARD_MS = 1000;
const SAME_LINE = 2;
const PILL_MARGIN = { x: 3, y: 1 } as const;

export interface MarkedMoment {
  readonly time: number;
  readonly playing: boolean;
  /** Another number: the user went elsewhere. */
  readonly seq: number;
}

export class PlaybackMarks {
  readonly #root: HTMLElement;
  readonly #pill: HTMLElement;
  readonly #scroller: HTMLElement | null;
  readonly #rows: readonly Element[];
  readonly #segments: readonly TranscriptSegment[];
  #position: PlaybackPosition = BEFORE_ALL;
  /** So many rows from the first on have begun. */
  #begun = 0;
  #word: HTMLElement | null = null;
  #pillTop: number | null = null;
  #seq: number | undefined;
  #guard: ReturnType<typeof setTimeout> | undefined;
  /** The view goes where the sound is. */
  following = true;

  /** The rows are those of the segments, in their order. */
  constructor(
    root: HTMLElement,
    pill: HTMLElement,
    scroller: HTMLElement | null,
    segments: readonly TranscriptSegment[],
  ) {
    this.#root = root;
    this.#pill = pill;
    this.#scroller = scroller;
    this.#segments = segments;
    this.#rows = [...root.querySelectorAll('[data-segment]')];
    for (const row of this.#rows) row.classList.remove('is-past', 'is-current');
  }

  /** `anew`: also where nothing has changed since the last time. */
  show({ time, playing, seq }: MarkedMoment, anew = false): void {
    const isSeek = seq !== this.#seq;
    this.#seq = seq;
    const before = this.#position;
    const now = locatePlayback(this.#segments, time);
    const isElsewhere = now.segment !== before.segment || now.inGap !== before.inGap;
    // Whoever leads the sound to a phrase may bring that into view as well.
    if (isSeek) this.#expectScroll();
    if (!anew && !isSeek && !isElsewhere && now.word === before.word) return;
    if (time > 0 || playing) this.#root.classList.add('is-followed');
    this.#position = now;
    if (anew || isSeek || isElsewhere) this.#markRows(before, time);
    this.#word = this.#markWords();
    this.#movePill({ jump: anew || isSeek, scroll: playing || isSeek });
  }

  /** The text stands elsewhere now. */
  placeAgain(): void {
    this.#movePill({ jump: true, scroll: false });
  }

  /** Answers whether a scroll is our own. On a busy machine it takes longer, so more of it may follow. */
  ownsScroll(): boolean {
    if (this.#guard === undefined) return false;
    this.#expectScroll();
    return true;
  }

  scrollEnded(): void {
    clearTimeout(this.#guard);
    this.#guard = undefined;
  }

  /** Only the rows that the sound has passed since the last time change. */
  #markRows(before: PlaybackPosition, time: number): void {
    const now = this.#position;
    const begun = lastStarted(this.#segments, time) + 1;
    const [from, to] = [Math.min(begun, this.#begun), Math.max(begun, this.#begun)];
    for (const row of this.#rows.slice(from, to)) row.classList.toggle('is-past', begun > from);
    this.#begun = begun;
    const old = this.#rows[before.segment];
    if (old && before.segment !== now.segment) {
      old.classList.remove('is-current');
      old.classList.toggle('is-past', before.segment < begun);
      for (const word of wordsOf(old)) word.classList.remove('is-said', 'is-now');
    }
    const row = this.#rows[now.segment];
    row?.classList.toggle('is-current', !now.inGap);
    row?.classList.toggle('is-past', now.inGap);
  }

  /** Answers the word that is being said. */
  #markWords(): HTMLElement | null {
    const { segment, word: index, inGap } = this.#position;
    const row = this.#rows[segment];
    if (!row) return null;
    const isEdited = row.querySelector('[data-edited]') !== null;
    let said: HTMLElement | null = null;
    for (const word of wordsOf(row)) {
      const place = Number(word.dataset.word);
      const isNow = !isEdited && !inGap && place === index;
      word.classList.toggle('is-said', !isEdited && (inGap || place < index));
      word.classList.toggle('is-now', isNow);
      if (isNow) said = word;
    }
    return said;
  }

  #movePill({ jump, scroll }: { readonly jump: boolean; readonly scroll: boolean }): void {
    const word = this.#word;
    this.#pill.hidden = !word;
    if (!word) {
      this.#pillTop = null;
      return;
    }
    const frame = this.#root.getBoundingClientRect();
    const box = word.getBoundingClientRect();
    const [left, top] = [
      box.left - frame.left - PILL_MARGIN.x,
      box.top - frame.top - PILL_MARGIN.y,
    ];
    const isSameLine = this.#pillTop !== null && Math.abs(top - this.#pillTop) <= SAME_LINE;
    this.#pillTop = top;
    const { style } = this.#pill;
    style.transitionProperty = isSameLine && !jump ? '' : 'none';
    style.translate = `${left}px ${top}px`;
    style.width = `${box.width + 2 * PILL_MARGIN.x}px`;
    style.height = `${box.height + 2 * PILL_MARGIN.y}px`;
    if (scroll) this.#follow(box.top);
  }

  #follow(top: number): void {
    const scroller = this.#scroller;
    if (!scroller || !this.following || this.#isEditing()) return;
    const box = scroller.getBoundingClientRect();
    const place = (top - box.top) / box.height;
    if (place >= COMFORT.from && place <= COMFORT.to) return;
    this.#expectScroll();
    scroller.scrollBy({
      top: (place - COMFORT.target) * box.height,
      behavior: prefersReducedMotion() ? 'instant' : 'smooth',
    });
  }

  #expectScroll(): void {
    clearTimeout(this.#guard);
    this.#guard = setTimeout(() => this.scrollEnded(), SCROLL_GUARD_MS);
  }

  #isEditing(): boolean {
    const focused = document.activeElement;
    return focused?.role === 'textbox' && this.#root.contains(focused);
  }
}

function wordsOf(row: Element): Iterable<HTMLElement> {
  return row.querySelectorAll<HTMLElement>('[data-word]');
}
