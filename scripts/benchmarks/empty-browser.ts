import { setTimeout as pause } from 'node:timers/promises';
import { Browser } from '../../src/shell/chromium/browser.ts';
import type { ProtocolSession } from '../../src/shell/chromium/protocol-connection.ts';
import { findBrowserProgram } from '../../src/shell/system/browser-program.ts';

export interface EmptyBrowser extends AsyncDisposable {
  readonly page: ProtocolSession;
}

/** The application's browser, started in the same way, with a window that has nothing in it. */
export async function startEmptyBrowser(folder: string): Promise<EmptyBrowser> {
  const program = findBrowserProgram({
    os: 'linux',
    env: process.env,
    setting: process.env.TARN_BROWSER,
  });
  const browser = new Browser(
    program,
    {
      os: 'linux',
      folder,
      port: 9,
      unseen: false,
      locale: 'en-US',
      superuser: process.getuid?.() === 0,
    },
    'data:text/html,empty',
  );
  const { session: page } = await browser.firstPage;
  // Another document stands in the window until this one comes.
  while ((await page.evaluate('document.body?.textContent')) !== 'empty') await pause(1);
  return { page, [Symbol.asyncDispose]: () => browser.end() };
}
