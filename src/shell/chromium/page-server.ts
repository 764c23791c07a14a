/**
 * Gives the windows their pages. Any program on this computer can ask for them, so whoever does must
 * know the secret of this run, which only our browser has.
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

/** The headers that a page is to have, by the address that the browser knows. */
export type HeadersOf = (address: string) => Iterable<readonly [name: string, value: string]>;

export class PageServer {
  readonly parcels = new ParcelDepot();
  readonly #addresses: PageAddresses;
  readonly #schemes: OwnSchemes;
  readonly #headersOf: HeadersOf;
  readonly #secret = new Secret();
  readonly #server = createServer((request, response) => {
    this.#answer(request, response).catch(() => response.destroy());
  });

  constructor(addresses: PageAddresses, schemes: OwnSchemes, headersOf: HeadersOf) {
    this.#addresses = addresses;
    this.#schemes = schemes;
    this.#headersOf = headersOf;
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

  #knowsSecret(request: IncomingMessage): boolean {
    return (request.headers.cookie ?? '').split('; ').some(cookie => {
      const [name, word] = cookie.split('=');
      return name === COOKIE && this.#secret.is(word);
    });
  }
}
