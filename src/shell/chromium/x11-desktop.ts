import type { Point } from '../page/messages.ts';
import type { Rectangle, Screens } from '../shell.ts';
import { X11Desktop as X11Windows } from '../system/x11-desktop.ts';
import type { BrowserPage } from './browser.ts';
import type { Desktop, HeldWindow } from './desktop.ts';

/** Shows the windows on an X11 screen, without the frames that the browser wants for them. */
export class X11Desktop implements Desktop {
  readonly frameless = true;
  readonly #applicationName: string;
  readonly #windows: Promise<X11Windows>;
  /** The browser places its windows in units of its own, which are larger on fine screens. */
  #pixelsInUnit: Promise<number> | undefined;

  constructor(applicationName: string, display: string | undefined) {
    this.#applicationName = applicationName;
    this.#windows = display
      ? X11Windows.connect(display)
      : Promise.reject(new Error('there is no X11 display to show windows on'));
    // Whoever opens a window hears of a failure.
    this.#windows.catch(() => {});
  }

  async hold(token: string, page: Promise<BrowserPage>): Promise<HeldWindow> {
    this.#pixelsInUnit ??= pixelsInUnit(page);
    const window = await (await this.#windows).findWindow(token);
    const name = this.#applicationName;
    void window.removeFrame();
    void window.setIdentity({ name, className: name });
    await window.hide();
    return {
      x11Window: window.id,
      changed: window.changed,
      focused: undefined,
      setMinimumSize: async (width, height) => {
        const pixels = (await this.#pixelsInUnit) ?? 1;
        await window.setMinimumSize(Math.round(width * pixels), Math.round(height * pixels));
      },
      show: maximized => window.show(maximized),
      hide: () => window.hide(),
      activate: () => window.activate(),
    };
  }

  async screens(): Promise<Screens> {
    const [windows, pixels = 1] = await Promise.all([this.#windows, this.#pixelsInUnit]);
    const { workAreas, primary } = await windows.screens();
    const inUnits = ({ x, y, width, height }: Rectangle): Rectangle => ({
      x: Math.floor(x / pixels),
      y: Math.floor(y / pixels),
      width: Math.floor(width / pixels),
      height: Math.floor(height / pixels),
    });
    return { workAreas: workAreas.map(inUnits), primary: inUnits(primary) };
  }

  async pointer(): Promise<Point> {
    const [windows, pixels = 1] = await Promise.all([this.#windows, this.#pixelsInUnit]);
    const { x, y } = await windows.pointer();
    return { x: Math.round(x / pixels), y: Math.round(y / pixels) };
  }

  close(): void {
    this.#windows.then(
      windows => windows.close(),
      () => {},
    );
  }
}

/** Pages also count their zoom in, which widens what they take for the window's width. */
async function pixelsInUnit(page: Promise<BrowserPage>): Promise<number> {
  try {
    const { session } = await page;
    const pixels = Number(await session.evaluate('(devicePixelRatio * innerWidth) / outerWidth'));
    return pixels > 0 && pixels < Infinity ? Math.round(pixels * 100) / 100 : 1;
  } catch {
    // Without a page there is no window to place either.
    return 1;
  }
}
