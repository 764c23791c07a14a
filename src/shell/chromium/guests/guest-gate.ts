/**
 * The one way out of a partition: its browser's proxy. The rules are asked for each request, and
 * again for all that flows on a connection while it stands.
 */
import { type Agent, createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { endToEndHeaders } from '../../../shared/node/end-to-end-headers.ts';
import type { GuestRoute, GuestRules } from '../../guest-pages.ts';
import type { RequestHandler } from '../../shell.ts';
import type { PageAddresses } from '../addresses.ts';
import { LoopbackPort } from '../loopback-port.ts';
import { answerWith } from '../own-schemes.ts';
import type { FailureReason } from '../protocol.ts';
import { Secret } from '../secret.ts';
import { newAgent, openTunnel, passRequest, type Road, reasonOf } from './road.ts';
import { systemRoad } from './system-proxy.ts';

export interface GateRules {
  readonly rules: GuestRules;
  readonly schemes: Readonly<Record<string, RequestHandler>>;
}

const USER = 'guest';
const SECURE_PORT = 443;
/** As many as browsers take in an answer. */
const HEADERS_MAX = 256 * 1024;
const WELCOME = 'HTTP/1.1 200 Connection Established\r\n\r\n';
const WHO_ARE_YOU = { 'Proxy-Authenticate': 'Basic realm="guests"', 'Content-Length': '0' };

export class GuestGate {
  readonly #addresses: PageAddresses;
  readonly #port = new LoopbackPort();
  readonly #secret = new Secret();
  readonly #server = createServer({ maxHeaderSize: HEADERS_MAX, requestTimeout: 0 });
  readonly #open = new Set<Socket>();
  /** The connection of a client goes on in one of ours, so that both end together. */
  readonly #agents = new WeakMap<Socket, Agent>();
  /** Why nothing came from a server, which the browser can't see from its side of the gate. */
  readonly #failures = new Map<string, FailureReason>();
  #rules: GateRules | undefined;

  constructor(addresses: PageAddresses) {
    this.#addresses = addresses;
    this.#port.answerWith(connection => {
      this.#track(connection);
      this.#server.emit('connection', connection);
    });
    this.#server.on('request', (request, response) => {
      this.#answer(request, response).catch(() => request.socket.destroy());
    });
    this.#server.on('connect', (request, client: Socket, head) => {
      this.#connect(request, client, head).catch(() => client.destroy());
    });
  }

  /** Its address. */
  async listen(): Promise<string> {
    return `http://127.0.0.1:${await this.#port.open()}`;
  }

  get credentials(): { readonly username: string; readonly password: string } {
    return { username: USER, password: this.#secret.word };
  }

  /** Nobody gets through before. */
  open(rules: GateRules): void {
    this.#rules = rules;
  }

  /** Cuts all connections, and lets nobody through until it is opened again. */
  shut(): void {
    this.#rules = undefined;
    for (const socket of this.#open) socket.destroy();
  }

  close(): void {
    this.shut();
    this.#port.close();
  }

  /** What a request for the address has failed of. */
  failureOf(address: string): FailureReason | undefined {
    const url = URL.parse(address);
    return url ? this.#failures.get(placeOf(url)) : undefined;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const address = URL.parse(request.url ?? '');
    if (address?.protocol !== 'http:') {
      response.writeHead(400).end();
    } else if (!this.#knows(request)) {
      response.writeHead(407, WHO_ARE_YOU).end();
    } else if (this.#addresses.isOwnHost(address.host)) {
      await this.#serve(address, request, response);
    } else {
      await this.#forward(address, request, response);
    }
  }

  /** Of the application only its own schemes are here for guests. */
  async #serve(address: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { href } = address;
    const own = this.#addresses.fromFrameAddress(href);
    if (own !== href) {
      const handler = this.#rules?.schemes[own.slice(0, own.indexOf(':'))];
      await answerWith(handler, own, request, response);
    } else {
      response.writeHead(this.#addresses.isBlankPage(href) ? 200 : 403).end();
    }
  }

  async #forward(address: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    const route = this.#routeOf(address);
    if (route === 'refused') throw this.#fail(address, 'BlockedByClient');
    const headers = endToEndHeaders(request.headers);
    const agent = this.#agentOf(request.socket);
    const asked = passRequest(roadOf(route, address), address, request, headers, agent);
    asked.on('socket', socket => this.#track(socket));
    response.on('close', () => asked.destroy());
    const answered = new Promise<IncomingMessage>((resolve, reject) => {
      asked.on('response', resolve);
      asked.on('error', reject);
    });
    // A server may answer before it has heard everything.
    pipeline(request, this.#watch(address, route), asked).catch(() => {});
    const answer = await answered.catch(error => {
      throw this.#fail(address, reasonOf(error));
    });
    this.#failures.delete(placeOf(address));
    const { statusCode = 502, statusMessage } = answer;
    response.writeHead(statusCode, statusMessage, endToEndHeaders(answer.headers));
    response.flushHeaders();
    await pipeline(answer, this.#watch(address, route), response);
  }

  async #connect(request: IncomingMessage, client: Socket, head: Buffer): Promise<void> {
    client.on('error', () => {});
    const target = URL.parse(`tunnel://${request.url}`);
    const port = Number(target?.port);
    if (!target || !port || this.#addresses.isOwnHost(target.hostname)) {
      client.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n');
      return;
    }
    if (!this.#knows(request)) {
      const headers = Object.entries(WHO_ARE_YOU).map(([name, value]) => `${name}: ${value}\r\n`);
      client.end(`HTTP/1.1 407 Proxy Authentication Required\r\n${headers.join('')}\r\n`);
      return;
    }
    const address = this.#addressOfTunnel(target.hostname, port);
    const route = this.#routeOf(address);
    if (route === 'refused') throw this.#fail(address, 'BlockedByClient');
    const server = await openTunnel(roadOf(route, address), target.hostname, port).catch(error => {
      throw this.#fail(address, reasonOf(error));
    });
    this.#failures.delete(placeOf(address));
    this.#track(server);
    if (client.destroyed) {
      server.destroy();
      return;
    }
    client.setNoDelay(true);
    client.write(WELCOME);
    if (head.length > 0) client.unshift(head);
    await Promise.all([
      pipeline(client, this.#watch(address, route), server),
      pipeline(server, this.#watch(address, route), client),
    ]).finally(() => server.destroy());
  }

  /** A tunnel names no scheme. Away from the port for secure pages it may be a plain WebSocket. */
  #addressOfTunnel(host: string, port: number): URL {
    const secure = new URL(`https://${host}:${port}/`);
    const plain = new URL(`ws://${host}:${port}/`);
    return port !== SECURE_PORT && this.#routeOf(plain) !== 'refused' ? plain : secure;
  }

  #routeOf(address: URL): GuestRoute {
    return this.#rules?.rules.route(address) ?? 'refused';
  }

  /** Ends the stream as soon as what flows on it would have to take another road. */
  #watch(address: URL, route: GuestRoute): Transform {
    return new Transform({
      transform: (chunk, _, pass) => {
        if (isSameRoute(this.#routeOf(address), route)) pass(null, chunk);
        else pass(new Error('the rules have changed'));
      },
    });
  }

  #knows({ headers }: IncomingMessage): boolean {
    const { username, password } = this.credentials;
    const [, words = ''] = /^Basic (.*)$/i.exec(headers['proxy-authorization'] ?? '') ?? [];
    const [user, ...secret] = Buffer.from(words, 'base64').toString().split(':');
    return user === username && this.#secret.is(secret.join(':')) && password !== '';
  }

  #agentOf(client: Socket): Agent {
    const known = this.#agents.get(client);
    if (known) return known;
    const agent = newAgent();
    this.#agents.set(client, agent);
    client.once('close', () => agent.destroy());
    return agent;
  }

  #track(socket: Socket): void {
    if (this.#open.has(socket)) return;
    this.#open.add(socket);
    socket.once('close', () => this.#open.delete(socket));
  }

  #fail(address: URL, reason: FailureReason | undefined): Error {
    if (reason) this.#failures.set(placeOf(address), reason);
    else this.#failures.delete(placeOf(address));
    return new Error(`${address.host}: ${reason}`);
  }
}

function roadOf(route: Exclude<GuestRoute, 'refused'>, address: URL): Road {
  if (route === 'direct') return route;
  return route === 'system' ? systemRoad(address) : { host: '127.0.0.1', ...route };
}

function isSameRoute(one: GuestRoute, other: GuestRoute): boolean {
  if (typeof one === 'string' || typeof other === 'string') return one === other;
  return one.port === other.port && one.user === other.user && one.password === other.password;
}

/** The same for a page and for the tunnel to its server. */
function placeOf({ protocol, hostname, port }: URL): string {
  const usual = protocol === 'https:' || protocol === 'wss:' ? '443' : '80';
  return `${hostname}:${port || usual}`;
}
