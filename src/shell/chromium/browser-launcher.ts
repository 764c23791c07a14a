/**
 * Starts the browser. That takes longer than anything else here, so this module loads little: the
 * rest of the shell comes while the browser gets ready.
 */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import type { OsFamily } from '../shell.ts';
import type { PageAddresses } from './addresses.ts';
import { Browser } from './browser.ts';
import { endLeftOverBrowser } from './left-over.ts';
import { LoopbackPort } from './loopback-port.ts';

export interface LauncherOptions {
  readonly os: OsFamily;
  /** Looks for the browser's program. */
  readonly program: () => string;
  /** The browser's own folder. */
  readonly folder: string;
  readonly addresses: PageAddresses;
  readonly unseen: boolean;
  readonly locale: string;
}

export interface LaunchedBrowser {
  readonly browser: Browser;
  /** Stands in the address of its first page. */
  readonly token: string;
}

export class BrowserLauncher {
  /** Where the pages come from. */
  readonly port = new LoopbackPort();
  readonly #options: LauncherOptions;
  readonly #opened = this.port.open();

  constructor(options: LauncherOptions) {
    this.#options = options;
    this.#opened.catch(() => {});
  }

  async launch(): Promise<LaunchedBrowser> {
    const { os, program, folder, addresses, unseen, locale } = this.#options;
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const [port] = await Promise.all([this.#opened, endLeftOverBrowser(folder)]);
    const superuser = process.getuid?.() === 0;
    const token = randomUUID();
    const browser = new Browser(
      program(),
      { os, folder, port, unseen, locale, superuser },
      addresses.blankPage(token),
    );
    return { browser, token };
  }
}
