/**
 * Pages lie in files, but the browser gets them over HTTP, where they have an origin of their own.
 * Only this module knows both addresses of a page; everyone else sees the `file:` one.
 */
import { fileURLToPath } from 'node:url';

const BLANK = '/.shell/blank/';

export class PageAddresses {
  /** Every host below it leads to our server, and to nothing else. */
  readonly domain: string;
  /** Ends in a slash, as all folders here do. */
  readonly #folders = new Map<string, string>();

  constructor(applicationName: string) {
    const name = applicationName.toLowerCase().replace(/[^a-z0-9]+/g, '-');
    this.domain = `${name.replace(/^-|-$/g, '') || 'application'}.localhost`;
  }

  /** Opens the folder of a page to the browser. The first one has the same origin in every run. */
  toBrowser(address: string): string {
    const url = new URL(address).href;
    if (!url.startsWith('file:')) return url;
    const folder = new URL('.', url).href;
    const known = [...this.#folders].find(([, open]) => url.startsWith(open));
    const host = known?.[0] ?? this.#newHost();
    if (!known) this.#folders.set(host, folder);
    return `http://${host}/${url.slice((known?.[1] ?? folder).length)}`;
  }

  toCaller(url: string): string {
    const { protocol, host, origin } = URL.parse(url) ?? {};
    const folder = protocol === 'http:' && host ? this.#folders.get(host) : undefined;
    return folder && origin ? folder + url.slice(origin.length + 1) : url;
  }

  /** Where a window stands before its page comes. The `token` tells such windows apart. */
  blankPage(token: string): string {
    return `http://${this.domain}${BLANK}${token}`;
  }

  isBlankPage(address: string): boolean {
    return address.startsWith(this.blankPage(''));
  }

  isOurs(address: string): boolean {
    return this.#folders.has(URL.parse(address)?.host ?? '');
  }

  /** The folder behind a host, as a path. */
  folderOf(host: string): string | undefined {
    const folder = this.#folders.get(host);
    return folder && fileURLToPath(folder);
  }

  #newHost(): string {
    const { size } = this.#folders;
    return size === 0 ? this.domain : `pages-${size}.${this.domain}`;
  }
}
