/** Where a window stands and in which state, kept current whoever changes it. */
import { setTimeout as pause } from 'node:timers/promises';
import { Emitter } from '../../shared/emitter.ts';
import { SerialQueue } from '../../shared/serial-queue.ts';
import type { Rectangle, WindowEvent, WindowState } from '../shell.ts';
import type { BrowserPage } from './browser.ts';
import type { HeldWindow } from './desktop.ts';
import type { BrowserBounds } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';

export type PlaceEvent = Extract<
  WindowEvent['type'],
  'resized' | 'moved' | 'maximized' | 'unmaximized' | 'focused' | 'blurred'
>;

const FOCUS_LIMIT_MS = 200;
const CHANGE_LIMIT_MS = 1000;
const LOOK_AGAIN_MS = 10;
const LOOKS_AFTER_MS = [0, 50, 500];
const NOWHERE: Rectangle = { x: 0, y: 0, width: 0, height: 0 };

export class WindowPlace {
  readonly events = new Emitter<PlaceEvent>();
  readonly #browser: ProtocolSession;
  readonly #page: BrowserPage;
  readonly #windowId: number;
  readonly #window: HeldWindow;
  readonly #order = new SerialQueue<'window'>();
  #looks: readonly NodeJS.Timeout[] = [];
  #reading: Promise<void> | undefined;
  #readAgain = false;
  #maximizeWhenShown = false;
  #state: WindowState = {
    bounds: NOWHERE,
    normalBounds: NOWHERE,
    maximized: false,
    minimized: false,
    fullScreen: false,
    focused: false,
    visible: false,
  };

  private constructor(
    browser: ProtocolSession,
    page: BrowserPage,
    windowId: number,
    window: HeldWindow,
  ) {
    this.#browser = browser;
    this.#page = page;
    this.#windowId = windowId;
    this.#window = window;
    window.changed.subscribe(() => this.#onChange());
  }

  static async of(
    browser: ProtocolSession,
    page: BrowserPage,
    window: HeldWindow,
  ): Promise<WindowPlace> {
    const { targetId } = page;
    const { windowId } = await browser.send('Browser.getWindowForTarget', { targetId });
    return new WindowPlace(browser, page, windowId, window);
  }

  get x11Window(): number | undefined {
    return this.#window.x11Window;
  }

  get state(): WindowState {
    return this.#state;
  }

  setBounds(bounds: Rectangle): Promise<void> {
    const [left, top, width, height] = [bounds.x, bounds.y, bounds.width, bounds.height].map(
      Math.round,
    ) as [number, number, number, number];
    return this.#inOrder(async () => {
      if (!this.#isNormal) {
        await this.#set({ windowState: 'normal' });
        // A window manager puts it back to its old place, and would do so after we moved it.
        await this.#becomes(() => this.#isNormal);
      }
      await this.#set({ left, top, width, height });
    });
  }

  setState(windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen'): Promise<void> {
    // Window managers pay no heed to a window that they have yet to see.
    this.#maximizeWhenShown = !this.#state.visible && windowState === 'maximized';
    return this.#inOrder(() => this.#set({ windowState }));
  }

  show(): Promise<void> {
    const maximized = this.#maximizeWhenShown;
    this.#maximizeWhenShown = false;
    this.#state = { ...this.#state, visible: true };
    return this.#inOrder(async () => {
      await this.#window.show(maximized);
      if (!maximized || (await this.#becomes(() => this.#state.maximized))) return;
      // A window manager that is busy may have overlooked the wish.
      await this.#set({ windowState: 'maximized' });
    });
  }

  hide(): Promise<void> {
    this.#state = { ...this.#state, visible: false };
    return this.#inOrder(() => this.#window.hide());
  }

  activate(): Promise<void> {
    return this.#inOrder(() => this.#window.activate());
  }

  /** Whoever manages the windows would miss a wish that comes while the one before is at work. */
  #inOrder(step: () => Promise<void>): Promise<void> {
    return this.#order.run('window', async () => {
      await step();
      await this.read();
    });
  }

  /** The browser may hear of a change later than we do, so one look is not enough. */
  #onChange(): void {
    for (const look of this.#looks) clearTimeout(look);
    this.#looks = LOOKS_AFTER_MS.map(delay => {
      // The window may be gone by then.
      const look = () => this.read().catch(() => {});
      return setTimeout(look, delay).unref();
    });
  }

  /** One reading at a time: a change during it leads to one more. */
  read(): Promise<void> {
    this.#readAgain = true;
    this.#reading ??= this.#readUntilCurrent().finally(() => {
      this.#reading = undefined;
    });
    return this.#reading;
  }

  get #isNormal(): boolean {
    const { maximized, minimized, fullScreen } = this.#state;
    return !(maximized || minimized || fullScreen);
  }

  /** Window managers take their time; false when one didn't do it at all. */
  async #becomes(reached: () => boolean): Promise<boolean> {
    for (let wait = 0; wait < CHANGE_LIMIT_MS; wait += LOOK_AGAIN_MS) {
      await this.read();
      if (reached()) return true;
      await pause(LOOK_AGAIN_MS);
    }
    return false;
  }

  async #set(bounds: BrowserBounds): Promise<void> {
    await this.#browser.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
  }

  async #readUntilCurrent(): Promise<void> {
    while (this.#readAgain) {
      this.#readAgain = false;
      const [{ bounds }, focused] = await Promise.all([
        this.#browser.send('Browser.getWindowBounds', { windowId: this.#windowId }),
        this.#isFocused(),
      ]);
      this.#update(bounds, focused);
    }
  }

  /** A page that is busy does not answer; until it does, nothing has changed. */
  async #isFocused(): Promise<boolean> {
    const { visible, focused: before } = this.#state;
    if (!visible) return false;
    const { focused = this.#page.session.evaluate('document.hasFocus()') } = this.#window;
    const late = pause(FOCUS_LIMIT_MS, before, { ref: false });
    return (await Promise.race([focused, late])) === true;
  }

  #update(read: BrowserBounds, focused: boolean): void {
    const { left: x = 0, top: y = 0, width = 0, height = 0, windowState } = read;
    const bounds = { x, y, width, height };
    const minimized = windowState === 'minimized';
    const before = this.#state;
    const now: WindowState = {
      bounds,
      normalBounds: windowState === 'normal' ? bounds : before.normalBounds,
      // A maximised window comes back as one from minimised.
      maximized: windowState === 'maximized' || (minimized && before.maximized),
      minimized,
      fullScreen: windowState === 'fullscreen',
      focused,
      visible: before.visible,
    };
    this.#state = now;
    for (const event of changesBetween(before, now)) this.events.emit(event);
  }
}

function changesBetween(before: WindowState, now: WindowState): readonly PlaceEvent[] {
  const changes: PlaceEvent[] = [];
  const [old, bounds] = [before.bounds, now.bounds];
  if (old.width !== bounds.width || old.height !== bounds.height) changes.push('resized');
  if (old.x !== bounds.x || old.y !== bounds.y) changes.push('moved');
  if (before.maximized !== now.maximized) changes.push(now.maximized ? 'maximized' : 'unmaximized');
  if (before.focused !== now.focused) changes.push(now.focused ? 'focused' : 'blurred');
  return changes;
}
