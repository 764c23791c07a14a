import type { Rectangle, Screens } from '../shell.ts';
import { X11Desktop as X11Windows } from '../system/x11-desktop.ts';
import type { BrowserPage } from './browser.ts';
import type { Desktop, HeldWindow } from './desktop.ts';

/** Shows the windows on an X11 screen, without the frames that the browser wants for them. */
export class X11Desktop implements Desktop {
  readonly frameless = true;
  readonly #applicationName: string;
  readonly #windows: Promise<X11Windows>;
  #page: Promise<BrowserPage> | undefined;

  constructor(applicationName: string, display: string | undefined) {
    this.#applicationName = applicationName;
    this.#windows = display
      ? X11Windows.connect(display)
      : Promise.reject(new Error('there is no X11 display to show windows on'));
    // Whoever opens a window hears of a failure.
    this.#windows.catch(() => {});
  }

  async hold(token: string, page: Promise<BrowserPage>): Promise<HeldWindow> {
    this.#page ??= page;
    const window = await (await this.#windows).findWindow(token);
    const name = this.#applicationName;
    void window.removeFrame();
    void window.setIdentity({ name, className: name });
    await window.hide();
    return {
      changed: window.changed,
      focused: undefined,
      show: maximized => window.show(maximized),
      hide: () => window.hide(),
      activate: () => window.activate(),
    };
  }

  async screens(): Promise<Screens> {
    const [windows, page] = await Promise.all([this.#windows, this.#page]);
    const [{ workAreas, primary }, scale] = await Promise.all([
      windows.screens(),
      page?.session.evaluate('devicePixelRatio'),
    ]);
    // The browser places its windows in units of its own, which hold several pixels on fine screens.
    const inUnits = ({ x, y, width, height }: Rectangle): Rectangle => {
      const [left = 0, top = 0, wide = 0, high = 0] = [x, y, width, height].map(pixels =>
        Math.floor(pixels / Number(scale ?? 1)),
      );
      return { x: left, y: top, width: wide, height: high };
    };
    return { workAreas: workAreas.map(inUnits), primary: inUnits(primary) };
  }

  close(): void {
    this.#windows.then(
      windows => windows.close(),
      () => {},
    );
  }
}
