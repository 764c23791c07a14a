/**
 * Makes everything in the windows larger or smaller. The browser would tell each step in a box over the
 * window's own buttons, unless all its pages change at once: that is a setting of its own, which it also
 * keeps for the next start. Only its page of settings can reach it, and nobody sees that.
 */
import { SerialQueue } from '../../shared/serial-queue.ts';
import type { ProtocolSession } from './protocol-connection.ts';

const STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];
const SETTINGS_PAGE = 'chrome://settings/appearance';
const LOOK_AGAIN_MS = 20;
const LOOKS = 250;

export type ZoomChange = 'actual-size' | 'zoom-in' | 'zoom-out';

export class Zoom {
  readonly #openPage: () => Promise<ProtocolSession>;
  readonly #order = new SerialQueue<'zoom'>();
  #settings: Promise<ProtocolSession> | undefined;

  /** `openPage` gives an empty page of the running browser, in a window that stays hidden. */
  constructor(openPage: () => Promise<ProtocolSession>) {
    this.#openPage = openPage;
  }

  change(change: ZoomChange): Promise<void> {
    return this.#order.run('zoom', async () => {
      const settings = await this.#page();
      const now = Number(await ask(settings, 'getDefaultZoom()'));
      const next = after(now, change);
      if (next !== now) await ask(settings, `setDefaultZoom(${next})`);
    });
  }

  /** The page goes with its browser. */
  #forget(): void {
    this.#settings = undefined;
  }

  async #page(): Promise<ProtocolSession> {
    this.#settings ??= this.#open();
    this.#settings.catch(() => this.#forget());
    return this.#settings;
  }

  async #open(): Promise<ProtocolSession> {
    const page = await this.#openPage();
    page.on('Inspector.detached', () => this.#forget());
    await page.send('Page.navigate', { url: SETTINGS_PAGE });
    for (let look = 0; look < LOOKS; look += 1) {
      if ((await page.evaluate('typeof chrome?.settingsPrivate').catch(() => '')) === 'object') {
        return page;
      }
      await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS));
    }
    throw new Error('the browser does not let its pages be zoomed');
  }
}

async function ask(settings: ProtocolSession, question: string): Promise<unknown> {
  const { result } = await settings.send('Runtime.evaluate', {
    expression: `chrome.settingsPrivate.${question}`,
    awaitPromise: true,
    returnByValue: true,
  });
  return result.value;
}

/** The next step beyond the present size, which may lie between two. */
function after(now: number, change: ZoomChange): number {
  const near = 0.001;
  if (change === 'actual-size') return 1;
  if (change === 'zoom-in') return STEPS.find(step => step > now + near) ?? now;
  return STEPS.findLast(step => step < now - near) ?? now;
}
