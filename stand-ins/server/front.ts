/** The port of a server: over TLS, and in trouble on demand. */
import { once } from 'node:events';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { codeOf } from '../../src/shared/node/file-errors.ts';
import { BodyAccumulator } from '../../src/shared/node/http-bodies.ts';
import { messageOf } from '../../src/shared/unknown-values.ts';
import type { Certificate } from '../certificate.ts';
import { type Answer, Refusal, send } from './answer.ts';
import { Faults, spoil } from './faults.ts';
import { type EngineTarget, passOn, passSocketOn } from './pass-on.ts';

export const CONTROL_PATH = '/tarn/control';
const BODY_LIMIT = 128 * 1024 * 1024;

export interface OwnRequest {
  readonly method: string;
  readonly url: URL;
  readonly headers: IncomingMessage['headers'];
  readonly body: Buffer;
}

/** Either an engine's business or the server's own. */
export type Route =
  | { readonly engine: () => Promise<EngineTarget> }
  | { readonly answer: (request: OwnRequest) => Answer | Promise<Answer> };

/** Refuses by throwing a `Refusal`. */
export type Router = (request: IncomingMessage, url: URL) => Route;

export class Front implements AsyncDisposable {
  readonly faults = new Faults();
  /** Hears of every request that no engine answers, before it is answered. */
  onRequest: (request: OwnRequest) => void = () => {};
  readonly #route: Router;
  /** Also those that have changed their protocol, which the server itself forgets. */
  readonly #sockets = new Set<Duplex>();
  /** Those among them that have become lines of their own, such as those of terminals. */
  readonly #lines = new Set<Duplex>();
  #server: Server;
  #port = 0;

  constructor(certificate: Certificate, route: Router) {
    this.#route = route;
    this.#server = this.#serverWith(certificate);
  }

  get port(): number {
    return this.#port;
  }

  /** On the port that it had before, if any. */
  async open(port = this.#port): Promise<void> {
    if (this.#server.listening) return;
    try {
      await this.#listen(port);
    } catch (error) {
      // Another program has taken it while the server was down.
      if (codeOf(error) !== 'EADDRINUSE') throw error;
      await this.#listen(0);
    }
    this.#port = (this.#server.address() as AddressInfo).port;
  }

  /** Nobody answers there any more, and what was under way breaks off. */
  async close(): Promise<void> {
    if (!this.#server.listening) return;
    const closed = once(this.#server, 'close');
    this.#server.close();
    for (const socket of this.#sockets) socket.destroy();
    await closed;
  }

  /** All lines break; requests go on. */
  cutLines(): void {
    for (const line of this.#lines) line.destroy();
  }

  async changeCertificate(certificate: Certificate): Promise<void> {
    await this.close();
    this.#server = this.#serverWith(certificate);
    await this.open();
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.close();
  }

  async #listen(port: number): Promise<void> {
    this.#server.listen(port, '127.0.0.1');
    await once(this.#server, 'listening');
  }

  #serverWith(certificate: Certificate): Server {
    const listener: RequestListener = (request, response) => void this.#answer(request, response);
    // Uploads and streams take as long as they take.
    const server = createServer({ ...certificate, requestTimeout: 0 }, listener);
    server.on('upgrade', (request, socket, head) => void this.#connect(request, socket, head));
    server.on('connection', (socket: Duplex) => {
      this.#sockets.add(socket);
      socket.on('close', () => this.#sockets.delete(socket));
    });
    return server;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const url = urlOf(request);
      const { work, operation } = await this.#workFor(request, url);
      const fault = this.faults.take(url.pathname, operation, request.method ?? 'GET');
      await (fault ? spoil(fault, work, response) : send(response, await work()));
    } catch (error) {
      if (response.headersSent || response.destroyed) response.destroy();
      else await send(response, refusalOf(error).answer);
    }
  }

  async #workFor(request: IncomingMessage, url: URL) {
    // A refusal can be spoiled as every other answer.
    let route: Route;
    try {
      route = this.#route(request, url);
    } catch (error) {
      route = { answer: () => refusalOf(error).answer };
    }
    if ('engine' in route) {
      const { engine } = route;
      return { work: async () => passOn(request, await engine()), operation: null };
    }
    const { answer } = route;
    const collected = new BodyAccumulator(BODY_LIMIT);
    for await (const chunk of request) collected.push(chunk);
    const body = collected.finish();
    const { method = 'GET', headers } = request;
    const own = { method, url, headers, body };
    this.onRequest(own);
    const work = async () => {
      try {
        return await answer(own);
      } catch (error) {
        return refusalOf(error).answer;
      }
    };
    return { work, operation: url.pathname === CONTROL_PATH ? operationOf(body) : null };
  }

  async #connect(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    socket.on('error', () => socket.destroy());
    this.#lines.add(socket);
    socket.on('close', () => this.#lines.delete(socket));
    try {
      const route = this.#route(request, urlOf(request));
      if (!('engine' in route)) throw new Refusal(404, 'no-such-socket');
      passSocketOn(request, socket, head, await route.engine());
    } catch (error) {
      socket.end(`HTTP/1.1 ${refusalOf(error).status} Refused\r\nconnection: close\r\n\r\n`);
    }
  }
}

function urlOf({ url = '/' }: IncomingMessage): URL {
  const parsed = URL.parse(url, 'https://server');
  if (!parsed) throw new Refusal(400, 'invalid-path');
  return parsed;
}

/** Clients name it first: a long body need not be read for that. */
function operationOf(body: Buffer): string | null {
  return /^\{"operation":"([^"]+)"/.exec(body.toString('latin1', 0, 200))?.[1] ?? null;
}

function refusalOf(error: unknown): Refusal {
  if (error instanceof Refusal) return error;
  console.error(`A stand-in server failed: ${messageOf(error)}`);
  return new Refusal(500, 'server-failed');
}
