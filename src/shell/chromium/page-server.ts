/**
 * Serves the windows on a loopback port. Any program on this computer can reach a port, so whoever
 * asks must know the secret of this run, which only our browser has.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { PageAddresses } from './addresses.ts';
import { servePageFile } from './page-files.ts';
import { ParcelDepot } from './parcel-depot.ts';

const COOKIE = 'shell';
/** Where a window stands before its page comes. Says nothing, so it is there for everyone. */
const BLANK = '/.shell/blank/';
const PARCELS = '/.shell/parcels/';
const BLANK_PAGE = '<!doctype html><meta name="color-scheme" content="light dark">';

export class PageServer {
  readonly parcels = new ParcelDepot();
  readonly #addresses: PageAddresses;
  readonly #pageHeaders: (url: string) => Readonly<Record<string, string>>;
  readonly #secret = randomBytes(32).toString('base64url');
  readonly #server = createServer((request, response) => {
    this.#answer(request, response).catch(() => response.destroy());
  });

  constructor(
    addresses: PageAddresses,
    pageHeaders: (url: string) => Readonly<Record<string, string>>,
  ) {
    this.#addresses = addresses;
    this.#pageHeaders = pageHeaders;
  }

  /** Gives the port. */
  async listen(): Promise<number> {
    this.#server.listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
    const address = this.#server.address();
    if (address === null || typeof address === 'string') throw new Error('no port for the pages');
    return address.port;
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  /** Tells the windows apart before they have a page: `name` becomes part of the address. */
  blankPage(name: string): string {
    return `http://${this.#addresses.domain}${BLANK}${name}`;
  }

  parcelAddress(page: string): string {
    return new URL(PARCELS, page).href;
  }

  /** To be set in our browser for the host of a page before that page is opened. */
  secretCookie(page: string) {
    const url = new URL('/', page).href;
    return { name: COOKIE, value: this.#secret, url, httpOnly: true, sameSite: 'Strict' } as const;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { host = '' } = request.headers;
    const url = URL.parse(request.url ?? '', `http://${host}`);
    const folder = this.#addresses.folderOf(host);
    response.setHeader('X-Content-Type-Options', 'nosniff');
    if (url?.pathname.startsWith(BLANK)) {
      response.setHeader('Content-Type', 'text/html');
      response.end(BLANK_PAGE);
    } else if (!url || folder === undefined || !this.#knowsSecret(request)) {
      response.writeHead(403).end();
    } else if (url.pathname.startsWith(PARCELS)) {
      await this.parcels.serve(request, response, url.pathname.slice(PARCELS.length));
    } else {
      const headers = this.#pageHeaders(this.#addresses.toCaller(url.href));
      for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
      await servePageFile(folder, url.pathname, request, response);
    }
  }

  #knowsSecret(request: IncomingMessage): boolean {
    const expected = Buffer.from(`${COOKIE}=${this.#secret}`);
    return (request.headers.cookie ?? '').split('; ').some(cookie => {
      const given = Buffer.from(cookie);
      return given.length === expected.length && timingSafeEqual(given, expected);
    });
  }
}
