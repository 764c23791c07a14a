/** Opens single components in Chromium, for tests that need a real page but no application. */
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';
import { build } from 'vite';
import { findBrowserProgram } from '../../src/shell/system/browser-program.ts';

export interface ComponentPage extends AsyncDisposable {
  readonly page: Page;
}

/**
 * Runs a module in an empty page with an element "#root": usually one that draws a component there
 * and leaves on `window` what the test wants to reach. With `await using` the browser always ends.
 */
export async function openComponentPage(module: URL): Promise<ComponentPage> {
  const { script, styles } = await bundleOnce(fileURLToPath(module));
  const { env } = process;
  const executablePath = findBrowserProgram({ os: 'linux', env, setting: env.TARN_BROWSER });
  const browser = await chromium.launch({ executablePath });
  try {
    const context = await browser.newContext();
    const page = await context.newPage();
    page.on('pageerror', error => console.error('in the page:', error));
    await page.setContent(
      `<!doctype html><html lang="en"><style>${styles}</style><div id="root"></div></html>`,
    );
    await page.addScriptTag({ content: script, type: 'module' });
    return { page, [Symbol.asyncDispose]: () => browser.close() };
  } catch (error) {
    await browser.close();
    throw error;
  }
}

const bundles = new Map<string, ReturnType<typeof bundle>>();

/** The tests of one file usually open the same page. */
function bundleOnce(entry: string): ReturnType<typeof bundle> {
  const made = bundles.get(entry) ?? bundle(entry);
  bundles.set(entry, made);
  return made;
}

/** A module and all that it imports, as one script. */
export async function bundle(entry: string) {
  const result = await build({
    configFile: false,
    logLevel: 'warn',
    // React's two kinds of build don't mix, and Vite chooses one by this variable.
    define: {
      'process.env.NODE_ENV': JSON.stringify(
        process.env.NODE_ENV === 'production' ? 'production' : 'development',
      ),
    },
    build: {
      write: false,
      minify: false,
      target: 'chrome130',
      lib: { entry, formats: ['es'], fileName: 'page' },
    },
  });
  const outputs = [result].flat().flatMap(part => ('output' in part ? part.output : []));
  const texts = (extension: string) =>
    outputs
      .filter(file => file.fileName.endsWith(extension))
      .map(file => (file.type === 'chunk' ? file.code : String(file.source)))
      .join('\n');
  return { script: texts('.js'), styles: texts('.css') };
}
