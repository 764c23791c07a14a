/** The partitions of guest pages and the browsers that they run in, each started when it is needed. */
import { mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { GuestPartitionOptions } from '../../guest-pages.ts';
import type { PageAddresses } from '../addresses.ts';
import { NOWHERE } from '../browser-arguments.ts';
import { endLeftOverBrowser } from '../left-over.ts';
import { GuestBrowser } from './guest-browser.ts';
import { ChromiumGuestPartition, type GuestHome } from './guest-partition.ts';
import type { GuestDialogs } from './guest-questions.ts';

export interface GuestSurroundings {
  readonly addresses: PageAddresses;
  readonly dialogs: GuestDialogs;
  readonly program: () => string;
  /** For the browsers' own folders. */
  readonly folder: string;
  readonly locale: string;
  /** Nobody sees or hears the application. */
  readonly unseen: boolean;
  /** How the browser of the windows calls itself, and how many pixels make one of a page there. */
  readonly windows: () => Promise<{ readonly userAgent: string; readonly scale: number }>;
}

/** Partitions that keep nothing share a browser. */
const PASSING = 'passing';

export class GuestPartitions {
  readonly #surroundings: GuestSurroundings;
  readonly #partitions = new Map<string, ChromiumGuestPartition>();
  readonly #browsers = new Map<string, Promise<GuestBrowser>>();
  #lastId = 0;

  constructor(surroundings: GuestSurroundings) {
    this.#surroundings = surroundings;
  }

  partition(options: GuestPartitionOptions): ChromiumGuestPartition {
    const key = `${options.stored} ${options.name}`;
    const partition =
      this.#partitions.get(key) ??
      new ChromiumGuestPartition(
        {
          addresses: this.#surroundings.addresses,
          dialogs: this.#surroundings.dialogs,
          make: (options, proxy) => this.#browserFor(options, proxy),
          wipe: (options, home) => this.#wipe(options, home),
          nextId: () => {
            this.#lastId += 1;
            return this.#lastId;
          },
        },
        options,
      );
    this.#partitions.set(key, partition);
    partition.renew(options);
    return partition;
  }

  async stop(): Promise<void> {
    const browsers = await Promise.allSettled(this.#browsers.values());
    await Promise.all(
      browsers.map(async found => found.status === 'fulfilled' && found.value.end()),
    );
    for (const partition of this.#partitions.values()) partition.end();
  }

  async #browserFor({ name, stored }: GuestPartitionOptions, proxy: string): Promise<GuestBrowser> {
    const key = stored ? `stored-${encodeURIComponent(name)}` : PASSING;
    const known = this.#browsers.get(key);
    if (known && (await known.catch(() => undefined))?.running) return known;
    if (this.#browsers.get(key) === known) {
      this.#browsers.set(key, this.#launch(key, stored ? proxy : NOWHERE));
    }
    return this.#browsers.get(key) as Promise<GuestBrowser>;
  }

  async #launch(name: string, proxy: string): Promise<GuestBrowser> {
    const { program, locale, unseen, windows } = this.#surroundings;
    const folder = join(this.#surroundings.folder, name);
    await endLeftOverBrowser(folder);
    if (name === PASSING) await rm(folder, { recursive: true, force: true });
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const superuser = process.getuid?.() === 0;
    const launch = { folder, proxy, locale, silent: unseen, superuser, ...(await windows()) };
    return new GuestBrowser(program(), launch);
  }

  async #wipe({ name, stored }: GuestPartitionOptions, home: GuestHome | undefined): Promise<void> {
    if (stored) {
      const folder = `stored-${encodeURIComponent(name)}`;
      await home?.browser.end();
      await rm(join(this.#surroundings.folder, folder), { recursive: true, force: true });
    } else if (home?.context !== undefined) {
      const context = { browserContextId: home.context };
      await home.browser.protocol.send('Target.disposeBrowserContext', context).catch(() => {});
    }
  }
}
