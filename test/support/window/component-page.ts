/** Opens single components in Chromium, for tests that need a real page but no application. */
import { relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, type BrowserContextOptions, chromium, type Page } from 'playwright-core';
import { PATIENCE_MS } from '../patience.ts';
import { startComponentServer } from './component-server.ts';

export interface ComponentPage extends AsyncDisposable {
  readonly page: Page;
}

const root = fileURLToPath(new URL('../../../', import.meta.url));

/**
 * Runs a module in an empty page with an element "#root": usually one that draws a component there
 * and leaves on `window` what the test wants to reach. With `await using` the page always ends, and
 * all that it kept with it. The tests of a run share a browser; anybody else gets one of their own.
 */
export async function openComponentPage(module: URL): Promise<ComponentPage> {
  const { url, page, close } = await openPage();
  try {
    page.on('pageerror', error => console.error('in the page:', error));
    await page.addInitScript(holdLongTimers);
    const path = relative(root, fileURLToPath(module)).replaceAll(sep, '/');
    // A busy machine takes long over the modules of a whole window: the test has the last word.
    const answer = await page.goto(`${url}/${path}/index.html`, { timeout: 0 });
    if (!answer?.ok()) throw new Error(`${path}: ${await answer?.text()}`);
    return { page, [Symbol.asyncDispose]: close };
  } catch (error) {
    await close();
    throw error;
  }
}

/** The same browser as its user has it: an empty page for any site, also one with a test's certificate. */
export async function openSitePage(): Promise<ComponentPage> {
  const { page, close } = await openPage({ ignoreHTTPSErrors: true });
  return { page, [Symbol.asyncDispose]: close };
}

async function openPage(options: BrowserContextOptions = {}) {
  const shared = process.env.TARN_COMPONENT_SERVER;
  const own = shared === undefined ? await startComponentServer() : undefined;
  const url = shared ?? own?.url;
  let browser: Browser | undefined;
  const close = async () => {
    await browser?.close();
    await own?.[Symbol.asyncDispose]();
  };
  try {
    browser = await chromium.connect(await textAt(`${url}/browser`));
    const context = await browser.newContext(options);
    // By itself a click gives up after half a minute, also in the midst of it.
    context.setDefaultTimeout(PATIENCE_MS);
    return { url, page: await context.newPage(), close };
  } catch (error) {
    await close();
    throw error;
  }
}

/**
 * What a page does by itself only after more than a second, it does only when the test moves its clock:
 * a notice would have gone before a busy machine has looked at it.
 */
function holdLongTimers(): void {
  const { setTimeout } = window;
  const never = 2 ** 31 - 1;
  const held = (run: TimerHandler, delay = 0, ...args: unknown[]) =>
    setTimeout(run, delay > 1000 ? never : delay, ...args);
  Object.assign(window, { setTimeout: held });
}

/** From now on the page's time passes only by `page.clock.runFor`. */
export async function stopClock({ clock }: Pick<Page, 'clock'>): Promise<void> {
  await clock.install({ time: 0 });
  // It runs until it is stopped, and can't be stopped at a time that has passed.
  await clock.pauseAt(3_600_000);
}

/**
 * What another program would be given after Ctrl+C. The clipboard itself can't be asked: all pages of
 * the browser share it, and those of other tests copy too.
 */
export async function copied(page: Page): Promise<string> {
  await page.evaluate(
    `addEventListener('copy', event => { text = event.clipboardData.getData('text/plain') }, { once: true })`,
  );
  await page.keyboard.press('Control+c');
  return page.evaluate('text');
}

async function textAt(url: string): Promise<string> {
  const answer = await fetch(url);
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
  return text;
}
