/**
 * Gives the windows their pages. Any program on this computer can ask for them, so whoever does must
 * know the secret of this run, which only our browser has.
 *
 * It is the browser's proxy, and leads nowhere: whatever the browser wants from a network, for its
 * maker or for a page, ends here.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import type { PageAddresses } from './addresses.ts';
import type { OwnSchemes } from './own-schemes.ts';
import { servePageFile } from './page-files.ts';
import { ParcelDepot } from './parcel-depot.ts';
import { permissionsPolicy } from './permissions.ts';
import type { SecretCookie } from './protocol.ts';
import type { ProtocolSession } from './protocol-connection.ts';
import { Secret } from './secret.ts';

const COOKIE = 'shell';
const PARCELS = '/.shell/parcels/';
/** Says nothing, so everyone may have it. Without an icon of its own it would ask for one. */
const BLANK_PAGE = '<!doctype html><link rel="icon" href="data:,">';

/** To its proxy a browser names the host as well, and to any other server the path alone. */
const ASKED_OF_PROXY = /^http:\/\/([^/]+)(.*)$/s;

/** The headers that a page is to have, by the address that the browser knows. */
export type HeadersOf = (address: string) => Iterable<readonly [name: string, value: string]>;

export interface PageServerOptions {
  readonly addresses: PageAddresses;
  readonly schemes: OwnSchemes;
  readonly headersOf: HeadersOf;
  /** Told once for each host that the browser wanted something from. */
  readonly onRefusedHost: (host: string) => void;
}

export class PageServer {
  readonly parcels = new ParcelDepot();
  readonly #addresses: PageAddresses;
  readonly #schemes: OwnSchemes;
  readonly #headersOf: HeadersOf;
  readonly #onRefusedHost: (host: string) => void;
  readonly #refusedHosts = new Set<string>();
  readonly #secret = new Secret();
  readonly #server = createServer((request, response) => {
    this.#answer(request, response).catch(() => response.destroy());
  });

  constructor({ addresses, schemes, headersOf, onRefusedHost }: PageServerOptions) {
    this.#addresses = addresses;
    this.#schemes = schemes;
    this.#headersOf = headersOf;
    this.#onRefusedHost = onRefusedHost;
    this.#server.on('connect', ({ url = '' }, connection) => {
      this.#reportRefused(url);
      connection.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n');
    });
  }

  answer(connection: Socket): void {
    this.#server.emit('connection', connection);
  }

  close(): void {
    this.#server.closeAllConnections();
  }

  /** Where a page leaves and takes its parcels; pages of other servers cannot. */
  parcelAddress(page: string): string | undefined {
    return this.#addresses.isOurs(page) ? new URL(PARCELS, page).href : undefined;
  }

  /** Lets a browser have the pages of an address. */
  async admit(browser: ProtocolSession, address: string): Promise<void> {
    if (!this.#addresses.isOurs(address)) return;
    await browser.send('Storage.setCookies', { cookies: [this.secretCookie(address)] });
  }

  secretCookie(address: string): SecretCookie {
    const url = new URL('/', address).href;
    return { name: COOKIE, value: this.#secret.word, url, httpOnly: true, sameSite: 'Strict' };
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const [, askedHost, path] = ASKED_OF_PROXY.exec(request.url ?? '') ?? [];
    if (askedHost !== undefined) {
      if (!this.#addresses.isOwnHost(askedHost)) {
        this.#reportRefused(askedHost);
        response.writeHead(403).end();
        return;
      }
      request.headers.host = askedHost;
      request.url = path;
    }
    const { host = '' } = request.headers;
    const url = URL.parse(request.url ?? '', `http://${host}`);
    const folder = this.#addresses.folderOf(host);
    response.setHeader('X-Content-Type-Options', 'nosniff');
    if (url && this.#addresses.isBlankPage(url.href)) {
      response.setHeader('Content-Type', 'text/html');
      response.end(BLANK_PAGE);
    } else if (await this.#schemes.serve(request, response)) {
      return;
    } else if (!url || folder === undefined || !this.#knowsSecret(request)) {
      response.writeHead(403).end();
    } else if (url.pathname.startsWith(PARCELS)) {
      await this.parcels.serve(request, response, url.pathname.slice(PARCELS.length));
    } else {
      for (const [name, value] of this.#headersOf(url.href)) response.setHeader(name, value);
      const inFrame = request.headers['sec-fetch-dest'] === 'iframe';
      response.setHeader('Permissions-Policy', permissionsPolicy(inFrame));
      await servePageFile(folder, url.pathname, request, response);
    }
  }

  #reportRefused(place: string): void {
    const host = place.replace(/:\d+$/, '');
    if (this.#refusedHosts.has(host)) return;
    this.#refusedHosts.add(host);
    this.#onRefusedHost(host);
  }

  #knowsSecret(request: IncomingMessage): boolean {
    return (request.headers.cookie ?? '').split('; ').some(cookie => {
      const [name, word] = cookie.split('=');
      return name === COOKIE && this.#secret.is(word);
    });
  }
}
