import type { GuestPageOptions, GuestPartition, GuestPartitionOptions } from '../../guest-pages.ts';
import type { PageAddresses } from '../addresses.ts';
import { refuseAllPermissions } from '../permissions.ts';
import { NOT_PAST_PROXY } from './guest-arguments.ts';
import type { GuestBrowser } from './guest-browser.ts';
import { GuestGate } from './guest-gate.ts';
import { ChromiumGuestPage } from './guest-page.ts';
import type { GuestDialogs } from './guest-questions.ts';

/** Where a partition's pages run. */
export interface GuestHome {
  readonly browser: GuestBrowser;
  /** None is the browser's own, which it stores. */
  readonly context: string | undefined;
}

export interface HomeMaker {
  readonly addresses: PageAddresses;
  readonly dialogs: GuestDialogs;
  /** A browser whose requests all go to the proxy. */
  make(options: GuestPartitionOptions, proxy: string): Promise<GuestBrowser>;
  /** Forgets all that is stored under the name. */
  wipe(options: GuestPartitionOptions, home: GuestHome | undefined): Promise<void>;
  nextId(): number;
}

export class ChromiumGuestPartition implements GuestPartition {
  readonly #maker: HomeMaker;
  readonly #gate: GuestGate;
  #options: GuestPartitionOptions;
  #proxy: Promise<string> | undefined;
  #home: Promise<GuestHome> | undefined;

  constructor(maker: HomeMaker, options: GuestPartitionOptions) {
    this.#maker = maker;
    this.#options = options;
    this.#gate = new GuestGate(maker.addresses);
  }

  /** From now on these rules hold. */
  renew(options: GuestPartitionOptions): void {
    this.#options = options;
    this.#gate.open(options);
  }

  async openPage(options: GuestPageOptions): Promise<ChromiumGuestPage> {
    this.#gate.open(this.#options);
    const { browser, context } = await this.#runningHome();
    const opened = await browser.openPage(context);
    const page = new ChromiumGuestPage(this.#maker.nextId(), {
      browser,
      opened,
      options,
      gate: this.#gate,
      addresses: this.#maker.addresses,
      dialogs: this.#maker.dialogs,
      schemes: Object.keys(this.#options.schemes),
    });
    try {
      await page.begin();
    } catch (error) {
      void page.close();
      throw error;
    }
    return page;
  }

  async close({ wipe }: { readonly wipe: boolean }): Promise<void> {
    this.#gate.shut();
    if (!wipe) return;
    const home = await this.#home?.catch(() => undefined);
    this.#home = undefined;
    await this.#maker.wipe(this.#options, home);
  }

  end(): void {
    this.#gate.close();
  }

  async #runningHome(): Promise<GuestHome> {
    const known = this.#home;
    if (known && (await known.catch(() => undefined))?.browser.running) return known;
    if (this.#home === known) this.#home = this.#makeHome();
    return this.#home as Promise<GuestHome>;
  }

  async #makeHome(): Promise<GuestHome> {
    this.#proxy ??= this.#gate.listen();
    const proxy = await this.#proxy;
    const browser = await this.#maker.make(this.#options, proxy);
    browser.trust(proxy, this.#gate);
    const context = this.#options.stored ? undefined : await makeContext(browser, proxy);
    await Promise.all([
      refuseAllPermissions(browser.protocol, context),
      browser.protocol.send('Browser.setDownloadBehavior', {
        behavior: 'deny',
        browserContextId: context,
      }),
    ]);
    return { browser, context };
  }
}

async function makeContext({ protocol }: GuestBrowser, proxyServer: string): Promise<string> {
  const context = { proxyServer, proxyBypassList: NOT_PAST_PROXY };
  return (await protocol.send('Target.createBrowserContext', context)).browserContextId;
}
