/**
 * Drives the real application, for tests and for people. Its pages answer, its data is on disk,
 * its processes can be killed; nothing in it knows that it is being driven.
 */
import { writeFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { Hands } from '../desktop/hands.ts';
import { PATIENCE_MS } from '../patience.ts';
import { type AppOptions, AppProcess } from './app-process.ts';
import { keyEvents } from './keyboard.ts';
import { type Place, pageSight, type Target } from './page-sight.ts';
import { answering, type PageAnswer, sourceOf, unpack } from './page-source.ts';

const LOOK_AGAIN = 25;

export interface Appearance {
  readonly language?: 'ru' | 'en';
  readonly theme?: 'light' | 'dark';
}

/** Settles when the first window has its page. With `await using` the application always ends. */
export async function startApp(options: AppOptions = {}): Promise<App> {
  const app = new App(options);
  try {
    await app.loaded;
    return app;
  } catch (error) {
    await app.kill();
    throw error;
  }
}

interface Evaluation {
  readonly result: { readonly value: PageAnswer };
  readonly exceptionDetails?: { readonly exception: { readonly description: string } };
}

export class App extends AppProcess {
  readonly #hands: Hands | undefined;

  constructor(options: AppOptions) {
    super(options);
    const { desktop } = options;
    this.#hands = desktop && new Hands(this, desktop.screen);
  }

  /** The real keys and the real pointer, on a real desktop only. */
  get hands(): Hands {
    if (!this.#hands) throw new Error('only an application on a real desktop can be handled');
    return this.#hands;
  }

  /** A port call made by the page: `call('update.state')`. */
  async call(method: string, ...args: readonly unknown[]): Promise<unknown> {
    return this.evaluate(`tarn.ports.${method}(${args.map(sourceOf).join()})`);
  }

  /** The value of an expression in the page; promises are waited for. */
  async evaluate(expression: string): Promise<unknown> {
    const { result, exceptionDetails } = (await this.devtools('Runtime.evaluate', {
      expression: answering(expression),
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })) as Evaluation;
    if (exceptionDetails) throw new Error(exceptionDetails.exception.description);
    if ('failure' in result.value) throw new Error(result.value.failure);
    return unpack(result.value.value);
  }

  /** A key as people name it, with its modifiers: "Enter", "Control+Shift+K". */
  async press(keys: string): Promise<void> {
    for (const event of keyEvents(keys)) await this.devtools('Input.dispatchKeyEvent', event);
  }

  async type(text: string): Promise<void> {
    for (const sign of text) await this.press(sign === '\n' ? 'Enter' : sign);
  }

  /** Waits until it can be clicked. A text is the whole of what it says, or its accessible name. */
  async click(target: Target, button: 'left' | 'right' = 'left'): Promise<void> {
    const place = await this.hover(target);
    for (const type of ['mousePressed', 'mouseReleased']) {
      await this.devtools('Input.dispatchMouseEvent', { type, ...place, button, clickCount: 1 });
    }
  }

  /** Moves the pointer to its middle. */
  async hover(target: Target): Promise<Place> {
    const place = await this.placeOf(target);
    await this.devtools('Input.dispatchMouseEvent', { type: 'mouseMoved', ...place });
    return place;
  }

  /** Waits until it stands still and nothing covers it; then its middle, in the page. */
  async placeOf(target: Target): Promise<Place> {
    let before: Place | undefined;
    return this.#until(target, 'is missing, covered, disabled or moving', async () => {
      const earlier = before;
      before = (await this.#look('placeOf', target)) as Place | undefined;
      return before?.x === earlier?.x && before?.y === earlier?.y ? before : undefined;
    });
  }

  /** Waits until it is shown. A text may be a part of what stands there. */
  async see(target: Target): Promise<void> {
    await this.#until(target, 'is not shown', () => this.shows(target));
  }

  /** Waits until it is no longer shown. */
  async gone(target: Target): Promise<void> {
    await this.#until(target, 'is still shown', async () => !(await this.shows(target)));
  }

  /** Whether it is shown right now. */
  async shows(target: Target): Promise<boolean> {
    return (await this.#look('shows', target)) === true;
  }

  /** All that can be read in the window. */
  async text(): Promise<string> {
    return String(await this.evaluate('document.body.innerText'));
  }

  /** The name of what has the focus. */
  async focused(): Promise<string> {
    return String(await this.evaluate(`(${pageSight})().focused()`));
  }

  /** Saves a language or a theme as another window would, and waits until this one shows it. */
  async choose(appearance: Appearance): Promise<void> {
    await this.call('settings.save', appearance);
    if (appearance.language) await this.see({ css: `:root[lang="${appearance.language}"]` });
    if (appearance.theme) await this.see({ css: `:root[data-theme="${appearance.theme}"]` });
  }

  /** Lays the page out as in a window of this size. */
  async resize(width: number, height: number): Promise<void> {
    const metrics = { width, height, deviceScaleFactor: 1, mobile: false };
    await this.devtools('Emulation.setDeviceMetricsOverride', metrics);
  }

  /** Files dragged from another program and let go over the middle of the page. */
  async drop(files: readonly string[]): Promise<void> {
    const [x, y] = (await this.evaluate('[innerWidth / 2, innerHeight / 2]')) as [number, number];
    const data = { items: [], files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop']) {
      await this.devtools('Input.dispatchDragEvent', { type, x, y, data });
    }
  }

  async screenshot(file: string): Promise<void> {
    const picture = (await this.devtools('Page.captureScreenshot')) as { readonly data: string };
    writeFileSync(file, picture.data, 'base64');
  }

  #look(question: 'placeOf' | 'shows', target: Target): Promise<unknown> {
    return this.evaluate(`(${pageSight})().${question}(${sourceOf(target)})`);
  }

  async #until<Found>(
    target: Target,
    complaint: string,
    find: () => Promise<Found | false | undefined>,
  ): Promise<Found> {
    const end = performance.now() + PATIENCE_MS;
    do {
      const found = await find();
      if (found) return found;
      await pause(LOOK_AGAIN);
    } while (performance.now() < end);
    const shown = `the window shows:\n${await this.text()}\nthe application said:\n${this.output}`;
    throw new Error(`${sourceOf(target)} ${complaint}; ${shown}`);
  }
}
