/** Everything that has to be there before the first line of a page runs. */
import type { PagePermission, WindowOptions } from '../shell.ts';
import type { PageAddresses } from './addresses.ts';
import type { Browser, BrowserPage } from './browser.ts';
import type { PageServer } from './page-server.ts';
import { setBackground } from './page-theme.ts';
import { grantPermissions } from './permissions.ts';
import { installScripts, type WindowScripts } from './window-scripts.ts';

/** What the pages of all windows have in common. */
export interface PageSurroundings {
  readonly addresses: PageAddresses;
  readonly server: PageServer;
  readonly scripts: WindowScripts;
  readonly permissions: readonly PagePermission[];
  readonly frameless: boolean;
}

export class PagePreparation {
  readonly #surroundings: PageSurroundings;
  readonly #browser: Browser;
  readonly #page: BrowserPage;
  readonly #options: WindowOptions;
  #uninstallScripts: (() => Promise<void>) | undefined;

  constructor(
    surroundings: PageSurroundings,
    browser: Browser,
    page: BrowserPage,
    options: WindowOptions,
  ) {
    this.#surroundings = surroundings;
    this.#browser = browser;
    this.#page = page;
    this.#options = options;
  }

  async prepareFor(address: string): Promise<void> {
    const { addresses, server, scripts, permissions, frameless } = this.#surroundings;
    const { bridge, minimumWidth: width, minimumHeight: height, backgroundColor } = this.#options;
    const { protocol } = this.#browser;
    const { session } = this.#page;
    const { origin } = new URL(address);
    await this.#uninstallScripts?.();
    [this.#uninstallScripts] = await Promise.all([
      installScripts(session, {
        scripts,
        bridge: bridge.script,
        origin,
        blankPages: addresses.blankPage(''),
        settings: {
          platform: process.platform,
          bridgeArguments: bridge.arguments,
          parcelAddress: server.parcelAddress(address),
          menuStyle: this.#options.menuStyle ?? '',
          minimumSize: frameless ? { width, height } : undefined,
        },
      }),
      server.admit(protocol, address),
      grantPermissions(protocol, origin, permissions),
    ]);
    setBackground(session, backgroundColor);
  }
}
