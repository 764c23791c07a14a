/**
 * Serves single modules as pages, and lends out the one browser that shows them: starting a browser and
 * bundling would otherwise take most of the time of each test. Both wait until they are first needed.
 */
import { createServer } from 'node:http';
import { join, posix } from 'node:path';
import { type BrowserServer, chromium } from 'playwright-core';
import { findBrowserProgram } from '../../../src/shell/system/browser-program.ts';
import { type Bundle, bundle } from './bundle.ts';

export interface ComponentServer extends AsyncDisposable {
  readonly url: string;
  /** Modules that have changed since are bundled anew. */
  readonly forgetBundles: () => void;
}

const root = join(import.meta.dirname, '../../..');

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
};

/**
 * With every page the browser would load two more for its address bar, and draw through an emulated
 * graphics card. The list takes the place of Playwright's own, which has "PaintHolding".
 */
const LEAN = [
  '--disable-gpu',
  '--disable-features=WebUIOmniboxPopup,WebUIOmniboxAimPopup,PaintHolding',
];

export async function startComponentServer(): Promise<ComponentServer> {
  const bundles = new Map<string, Promise<Bundle>>();
  let browser: Promise<BrowserServer> | undefined;

  /** "/browser" answers where the browser is, "/<module>/" the page that runs the module. */
  const answerTo = async (path: string): Promise<string | undefined> => {
    if (path === '/browser') {
      browser ??= launchBrowser();
      return (await browser).wsEndpoint();
    }
    const module = posix.dirname(path);
    const made = bundles.get(module) ?? bundle(join(root, module));
    bundles.set(module, made);
    return (await made).get(posix.basename(path));
  };

  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://localhost');
    answerTo(decodeURIComponent(pathname)).then(
      text => {
        const type = TYPES[posix.extname(pathname)] ?? 'text/plain; charset=utf-8';
        response.writeHead(text === undefined ? 404 : 200, { 'content-type': type }).end(text);
      },
      (error: unknown) => response.writeHead(500).end(String(error)),
    );
  });
  const url = await new Promise<string>((resolve, reject) => {
    server.once('error', reject).listen(0, '127.0.0.1', () => {
      const address = server.address();
      if (typeof address === 'object') resolve(`http://127.0.0.1:${address?.port}`);
    });
  });

  return {
    url,
    forgetBundles: () => bundles.clear(),
    async [Symbol.asyncDispose]() {
      server.close();
      server.closeAllConnections();
      await (await browser?.catch(() => undefined))?.close();
    },
  };
}

function launchBrowser(): Promise<BrowserServer> {
  const { env } = process;
  const executablePath = findBrowserProgram({ os: 'linux', env, setting: env.TARN_BROWSER });
  return chromium.launchServer({ executablePath, host: '127.0.0.1', args: LEAN });
}
