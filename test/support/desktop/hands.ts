/**
 * Uses the application as its user does: with the pointer of the screen and the keys of a keyboard,
 * through the window manager and the browser. `App`'s own keys and clicks reach the page directly.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Place, Target } from '../application/page-sight.ts';
import { PATIENCE_MS } from '../patience.ts';
import { keysFor, type Layout, shortcutKeys } from './keyboard-layouts.ts';
import type { Screen } from './screen.ts';

/** Where the page begins on the screen: below whatever the browser shows above it. */
const PAGE_ON_SCREEN = `[
  screenX + (outerWidth - innerWidth) / 2,
  screenY + outerHeight - innerHeight,
  devicePixelRatio,
]`;

/** The page takes its time with a press: what is looked for next must not be what stood there before. */
const WATCH_PRESS = `(
  globalThis.pressTaken = false,
  addEventListener('mouseup', () => { pressTaken = true }, { capture: true, once: true })
)`;
/** Of a press that a page within the page takes, or that closes the window, nobody tells. */
const UNTOLD_MS = 2000;
const LOOK_AGAIN = 10;

/** The application as far as hands need it: where things are in its page. */
interface PageUnderHands {
  placeOf(target: Target): Promise<Place>;
  evaluate(expression: string): Promise<unknown>;
}

export class Hands {
  readonly #app: PageUnderHands;
  readonly #screen: Screen;

  constructor(app: PageUnderHands, screen: Screen) {
    this.#app = app;
    this.#screen = screen;
  }

  /** Waits until it can be clicked, and finds it as `App.click` does. */
  async click(target: Target, button: 'left' | 'right' = 'left'): Promise<void> {
    await this.hover(target);
    await this.#app.evaluate(WATCH_PRESS);
    const pressed = button === 'left' ? 1 : 3;
    await this.#screen.point({ down: pressed }, { up: pressed });
    const end = performance.now() + UNTOLD_MS;
    const isTaken = () => this.#app.evaluate('globalThis.pressTaken').catch(() => true);
    while ((await isTaken()) === false && performance.now() < end) await pause(LOOK_AGAIN);
  }

  /** With `isFelt` the hand trembles there until the window shows that it takes notice. */
  async hover(target: Target, isFelt?: () => Promise<boolean>): Promise<void> {
    const place = await this.#find(target);
    await this.#screen.point(place);
    if (isFelt) await this.#trembleUntil(isFelt, place);
  }

  /** Lets it go once the window shows that it takes it there. */
  async drag(target: Target, to: Target, isTaken: () => Promise<boolean>): Promise<void> {
    const from = await this.#find(target);
    await this.#screen.point(from, { down: 1 });
    // The browser tells a drag from a press, and asks the page about a place, only while the hand moves.
    await this.#tremble(from);
    const place = await this.#find(to);
    await this.#trembleUntil(isTaken, place);
    // The page has seen it: with the next answer the browser knows it too.
    await this.#trembleUntil(isTaken, place);
    await this.#screen.point({ up: 1 });
  }

  #tremble({ x, y }: Place): Promise<void> {
    return this.#screen.point({ x: x + 5, y: y + 5 }, { x, y });
  }

  async #trembleUntil(isFelt: () => Promise<boolean>, place: Place): Promise<void> {
    const end = performance.now() + PATIENCE_MS;
    do {
      if (performance.now() > end) throw new Error('the window takes no notice of the pointer');
      await this.#tremble(place);
    } while (!(await isFelt()));
  }

  /** Its middle on the screen. */
  async #find(target: Target): Promise<Place> {
    const place = await this.#app.placeOf(target);
    const page = (await this.#app.evaluate(PAGE_ON_SCREEN)) as [number, number, number];
    const [left, top, pixels] = page;
    return {
      x: Math.round((left + place.x) * pixels),
      y: Math.round((top + place.y) * pixels),
    };
  }

  /** By the keys that write it in the chosen layout; fails for signs that it lacks. */
  async type(text: string): Promise<void> {
    await this.#screen.strike(keysFor(text, this.#screen.layout));
  }

  /** "Control+a" is the key with the Latin letter, whatever it writes in the chosen layout. */
  async press(keys: string): Promise<void> {
    await this.#screen.strike([shortcutKeys(keys)]);
  }

  /** Presses the key that changes between the two layouts of the keyboard, where that is needed. */
  async writeIn(layout: Layout): Promise<void> {
    if (layout !== this.#screen.layout) await this.press('CapsLock');
    this.#screen.layout = layout;
  }
}
