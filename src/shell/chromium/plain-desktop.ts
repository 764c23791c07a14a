import { Emitter } from '../../shared/emitter.ts';
import type { Screens } from '../shell.ts';
import type { BrowserPage } from './browser.ts';
import type { Desktop, HeldWindow } from './desktop.ts';

const LOOK_AGAIN_MS = 1000;
const FREE_AREA = '[screen.availLeft, screen.availTop, screen.availWidth, screen.availHeight]';

/** Where only the browser can touch its windows: a hidden one is minimised, and keeps its frame. */
export class PlainDesktop implements Desktop {
  readonly frameless = false;
  #page: Promise<BrowserPage> | undefined;

  async hold(_token: string, page: Promise<BrowserPage>): Promise<HeldWindow> {
    this.#page ??= page;
    const { session } = await page;
    const changed = new Emitter<void>();
    // Nothing tells us of what the user does to the window.
    const timer = setInterval(() => changed.emit(), LOOK_AGAIN_MS).unref();
    session.on('Inspector.detached', () => clearInterval(timer));
    const setState = async (windowState: 'minimized' | 'maximized' | 'normal') => {
      const { windowId } = await session.send('Browser.getWindowForTarget', {});
      await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    };
    const held: HeldWindow = {
      changed,
      focused: undefined,
      // No way to tell the system.
      setMinimumSize: async () => {},
      show: maximized => setState(maximized ? 'maximized' : 'normal'),
      hide: () => setState('minimized'),
      activate: async () => {
        await session.send('Page.bringToFront');
      },
    };
    await held.hide();
    return held;
  }

  async screens(): Promise<Screens> {
    const area = await (await this.#page)?.session.evaluate(FREE_AREA);
    const [x, y, width, height] = Array.isArray(area) ? area : [];
    const primary = { x, y, width, height };
    return { workAreas: [primary], primary };
  }

  async pointer(): Promise<undefined> {}

  close(): void {}
}
