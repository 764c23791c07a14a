/** Waits on this computer for the browser to come back from the sign-ins of connectors. */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { codeOf } from '../../../../shared/node/file-errors.ts';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { CALLBACK_PATH } from './client-metadata.ts';

const HOST = '127.0.0.1';
const CALLBACK_PORT_BUSY = 'connector-callback-port-busy';

const HEADERS = {
  'Content-Type': 'text/plain; charset=utf-8',
  'Cache-Control': 'no-store',
  'X-Content-Type-Options': 'nosniff',
};

export class CallbackServer {
  readonly #port: number;
  /** By the state that only the page knows which we opened. */
  readonly #waiting = new Map<string, PromiseWithResolvers<string>>();
  #server: Server | undefined;
  #isClosed = false;

  constructor(port: number) {
    this.#port = port;
  }

  /** Starts it with the first sign-in that needs it. */
  readonly ensure = singleFlight(async () => {
    const server = createServer((request, response) => this.#answer(request, response));
    server.listen(this.#port, HOST);
    try {
      await once(server, 'listening');
    } catch (error) {
      if (codeOf(error) !== 'EADDRINUSE') throw error;
      throw new VerdalError(CALLBACK_PORT_BUSY, CALLBACK_PORT_BUSY, { cause: error });
    }
    // A connection that it can't take is no reason to end the application.
    server.on('error', () => {});
    this.#server = server;
    if (this.#isClosed) {
      await this.#stop();
      throw new Error('Connector service is closed');
    }
  });

  get redirectUrl(): string {
    const address = this.#server?.address() as AddressInfo | null | undefined;
    return `http://${HOST}:${address?.port ?? this.#port}${CALLBACK_PATH}`;
  }

  /** The code with which the browser comes back. */
  waitFor(state: string): Promise<string> {
    const waiter = Promise.withResolvers<string>();
    // It may end before anybody looks at it.
    waiter.promise.catch(() => {});
    this.#waiting.set(state, waiter);
    return waiter.promise;
  }

  /** Ends the wait; nothing happens when it is over already. */
  giveUp(state: string, reason: Error): void {
    this.#waiting.get(state)?.reject(reason);
    this.#waiting.delete(state);
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    for (const state of [...this.#waiting.keys()]) {
      this.giveUp(state, new Error('Application closed'));
    }
    await this.#stop();
  }

  async #stop(): Promise<void> {
    const server = this.#server;
    if (!server?.listening) return;
    const closed = once(server, 'close');
    server.close();
    server.closeAllConnections();
    await closed;
  }

  #answer({ method, url = '' }: IncomingMessage, response: ServerResponse): void {
    const address = URL.parse(url, `http://${HOST}`);
    const query = address?.searchParams;
    const state = query?.get('state') ?? '';
    const waiter = this.#waiting.get(state);
    if (method !== 'GET' || address?.pathname !== CALLBACK_PATH || !waiter) {
      response.writeHead(400).end('Invalid callback');
      return;
    }
    this.#waiting.delete(state);
    const code = query?.get('code');
    if (!code || query?.has('error')) {
      waiter.reject(new VerdalError('connector-sign-in-declined'));
      response.writeHead(400, HEADERS).end('Sign-in declined. Return to Tarn Verdal.');
      return;
    }
    waiter.resolve(code);
    response.writeHead(200, HEADERS).end('Sign-in complete. Return to Tarn Verdal.');
  }
}
