/** Waits on this computer for the browser to come back from the account's sign-in page. */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { sameSecret } from '../../../shared/node/same-secret.ts';
import { type CallbackLanguage, type CallbackPageKind, page } from './callback-page.ts';

const CALLBACK_TIMEOUT_MS = 10 * 60_000;
/** The browser has to receive its last page. */
const CLOSE_DELAY_MS = 2000;
const HOST = '127.0.0.1';

const PAGE_HEADERS = {
  'Content-Type': 'text/html; charset=utf-8',
  'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'",
  'Cache-Control': 'no-store',
  'Referrer-Policy': 'no-referrer',
};

export class BrowserCallback {
  readonly port: number;
  /** The one-time code; fails with the reason when there is none. */
  readonly code: Promise<string>;
  readonly #outcome = Promise.withResolvers<string>();
  readonly #server: Server;
  /** Only a visitor who knows it comes from the page that we opened. */
  readonly #state: string;
  readonly #language: () => CallbackLanguage;
  readonly #timer: NodeJS.Timeout;

  static async listen(state: string, language: () => CallbackLanguage): Promise<BrowserCallback> {
    const server = createServer();
    server.listen(0, HOST);
    await once(server, 'listening');
    return new BrowserCallback(server, state, language);
  }

  private constructor(server: Server, state: string, language: () => CallbackLanguage) {
    this.#server = server;
    this.#state = state;
    this.#language = language;
    this.port = (server.address() as AddressInfo).port;
    this.code = this.#outcome.promise;
    // It may be cancelled before anybody waits for it.
    this.code.catch(() => {});
    this.#timer = setTimeout(() => this.#fail('timeout'), CALLBACK_TIMEOUT_MS).unref();
    server.on('request', (request, response) => this.#answer(request, response));
  }

  cancel(): void {
    this.#fail('cancelled');
  }

  #answer(request: IncomingMessage, response: ServerResponse): void {
    const url = URL.parse(request.url ?? '', `http://${HOST}`);
    if (url?.pathname !== '/callback') {
      response.writeHead(url ? 404 : 400).end();
      return;
    }
    const query = url.searchParams;
    if (!sameSecret(query.get('state') ?? '', this.#state)) {
      this.#show(response, 400, 'stale');
      return;
    }
    const error = query.get('error');
    const code = query.get('code');
    // Ends also when the browser has gone before it had the page.
    response.once('close', () => {
      if (error || !code) this.#fail(error || 'no_code');
      else this.#succeed(code);
    });
    response.setHeader('Connection', 'close');
    this.#show(response, 200, error ? 'cancelled' : code ? 'received' : 'incomplete');
  }

  #show(response: ServerResponse, status: number, kind: CallbackPageKind): void {
    response.writeHead(status, PAGE_HEADERS).end(page(this.#language(), kind));
  }

  #succeed(code: string): void {
    this.#outcome.resolve(code);
    this.#closeSoon();
  }

  #fail(reason: string): void {
    this.#outcome.reject(new Error(reason));
    this.#closeSoon();
  }

  #closeSoon(): void {
    clearTimeout(this.#timer);
    setTimeout(() => {
      this.#server.close();
      this.#server.closeAllConnections();
    }, CLOSE_DELAY_MS).unref();
  }
}
