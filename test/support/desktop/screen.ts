/** What somebody in front of an X11 screen sees of its windows, and does with them. */
import { execFile } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { PATIENCE_MS } from '../patience.ts';
import type { Chord, Layout } from './keyboard-layouts.ts';
import { type PointerStep, strikeKeys, usePointer } from './screen-input.ts';
import { takePicture } from './screen-picture.ts';

const LOOK_AGAIN = 50;

export class Screen {
  /** What the keyboard writes now. */
  layout: Layout = 'us';
  readonly #display: string;

  constructor(display: string) {
    this.#display = display;
  }

  /** Waits until a window with this title can be seen. */
  async window(title: string): Promise<string> {
    for (let waited = 0; waited < PATIENCE_MS; waited += LOOK_AGAIN) {
      const [window] = await this.windows(title);
      if (window) return window;
      await pause(LOOK_AGAIN);
    }
    throw new Error(`no window is called "${title}"`);
  }

  /** The windows with a title, as far as they can be seen. */
  async windows(title: string): Promise<readonly string[]> {
    // The search fails when it finds nothing, and when any window goes meanwhile.
    const ids = await this.use('search', '--onlyvisible', '--name', `^${title}$`).catch(() => '');
    return ids.split('\n').filter(Boolean);
  }

  /** In the words of the tool: "X=128", "WIDTH=1664". */
  async place(window: string): Promise<readonly string[]> {
    return (await this.use('getwindowgeometry', '--shell', window)).split('\n');
  }

  async focused(): Promise<string> {
    return (await this.use('getactivewindow').catch(() => '')).trim();
  }

  /** Waits until a window that came over this one has the keys. */
  async windowOver(window: string): Promise<string> {
    for (let waited = 0; waited < PATIENCE_MS; waited += LOOK_AGAIN) {
      const focused = await this.focused();
      if (focused && focused !== window) return focused;
      await pause(LOOK_AGAIN);
    }
    throw new Error('no other window has taken the keys');
  }

  async press(window: string, key: string): Promise<void> {
    await this.use('windowactivate', '--sync', window, 'key', key);
  }

  /** All that stands on it, the windows of other programs too. */
  async picture(file: string): Promise<void> {
    await takePicture(this.#display, file);
  }

  async strike(chords: readonly Chord[]): Promise<void> {
    await strikeKeys(this.#display, chords);
  }

  /** Settles when all steps are done, one after the other. */
  async point(...steps: readonly PointerStep[]): Promise<void> {
    await usePointer(this.#display, steps);
  }

  /** Commands for its windows and its pointer, in the words of xdotool. */
  async use(...words: readonly string[]): Promise<string> {
    const env = { ...process.env, DISPLAY: this.#display };
    const { stdout } = await promisify(execFile)('xdotool', words, { env });
    return stdout;
  }
}
