/**
 * Makes small pictures of image files. Images come from anywhere, so only the browser reads them: in
 * a sandboxed page that nobody sees, and that goes with its picture.
 */
import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { SerialQueue } from '../../shared/serial-queue.ts';
import { drawThumbnail } from '../page/draw-thumbnail.ts';
import type { Browser, BrowserPage } from './browser.ts';

const LARGEST_FILE = 50 * 1024 * 1024;
/** Only for what hangs or has crashed: a busy computer takes seconds for any picture. */
const DRAWING_LIMIT_MS = 30_000;

export class Thumbnails {
  /** One at a time: each may need a lot of memory. */
  readonly #order = new SerialQueue<'thumbnail'>();
  readonly #runningBrowser: () => Promise<Browser>;

  constructor(runningBrowser: () => Promise<Browser>) {
    this.#runningBrowser = runningBrowser;
  }

  /** A PNG data address; null when the file is no image that can be drawn in time. */
  async make(file: string, height: number): Promise<string | null> {
    const found = await stat(file).catch(() => undefined);
    if (!found?.isFile() || found.size > LARGEST_FILE) return null;
    return this.#order.run('thumbnail', async () => {
      const browser = await this.#runningBrowser();
      const page = await browser.openHiddenPage();
      const limit = new AbortController();
      try {
        return await Promise.race([
          draw(page, resolve(file), height),
          pause(DRAWING_LIMIT_MS, null, { signal: limit.signal }),
        ]);
      } finally {
        limit.abort();
        browser.closePage(page);
      }
    });
  }
}

/** An image that crashes its page has no picture either. */
async function draw(
  { session }: BrowserPage,
  file: string,
  height: number,
): Promise<string | null> {
  const { result } = await session.send('Runtime.evaluate', {
    expression: 'input = Object.assign(document.createElement("input"), { type: "file" })',
  });
  const { objectId = '' } = result;
  await session.send('DOM.setFileInputFiles', { files: [file], objectId });
  const drawn = await session.send('Runtime.evaluate', {
    expression: `(${drawThumbnail})(input.files[0], ${height})`,
    awaitPromise: true,
    returnByValue: true,
  });
  return typeof drawn.result.value === 'string' ? drawn.result.value : null;
}
