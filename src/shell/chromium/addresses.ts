/**
 * Pages lie in files, but the browser gets them over HTTP, where they have an origin of their own.
 * Only this module knows both addresses of a page; everyone else sees the `file:` one.
 */
import { fileURLToPath } from 'node:url';
import { Secret } from './secret.ts';

const BLANK = '/.shell/blank/';

export class PageAddresses {
  /** Every host below it leads to our server, and to nothing else. */
  readonly domain: string;
  /** The same for framed pages. They are not trusted, and another site shares no cookie and no process. */
  readonly frameDomain: string;
  readonly #frameSecret = new Secret();
  /** Ends in a slash, as all folders here do. */
  readonly #folders = new Map<string, string>();

  constructor(applicationName: string) {
    const name = applicationName.toLowerCase().replace(/[^a-z0-9]+/g, '-');
    this.domain = `${name.replace(/^-|-$/g, '') || 'application'}.localhost`;
    this.frameDomain = `framed-${this.domain}`;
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

  /**
   * Frames make no request for a scheme of the application's own. A page can read this address, so
   * it holds no secret: only a seal, which is good for its one host.
   */
  toFrame(address: string): string {
    const { protocol, host, pathname, search, hash } = new URL(address);
    const place = `${host}.${protocol.slice(0, -1)}.${this.frameDomain}`;
    return `http://${this.#frameSecret.seal(place)}.${place}${pathname}${search}${hash}`;
  }

  /** The address of an own scheme that a frame asks for; nothing without the right seal. */
  fromFrame(frameHost: string, path: string): string | undefined {
    const [seal, ...names] = frameHost.split('.');
    if (!path.startsWith('/') || !this.#frameSecret.isSeal(seal, names.join('.'))) return undefined;
    const [host, scheme] = names;
    return `${scheme}://${host}${path}`;
  }

  /** The address of an own scheme behind one that `toFrame` gave; any other as it is. */
  fromFrameAddress(address: string): string {
    const { host = '', pathname = '', search, hash } = URL.parse(address) ?? {};
    if (!this.isOwnHost(host)) return address;
    return this.fromFrame(host, `${pathname}${search}${hash}`) ?? address;
  }

  /** All that `toFrame` gives for a scheme, as a content security policy writes it. */
  frameOrigins(scheme: string): string {
    return `http://*.${scheme}.${this.frameDomain}`;
  }

  /** Where a window stands before its page comes. The `token` tells such windows apart. */
  blankPage(token: string): string {
    return `http://${this.domain}${BLANK}${token}`;
  }

  isBlankPage(address: string): boolean {
    return address.startsWith(this.blankPage(''));
  }

  /** Whether only our server knows the host, and nobody on any network. */
  isOwnHost(host: string): boolean {
    return [this.domain, this.frameDomain].some(own => `.${host}`.endsWith(`.${own}`));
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
