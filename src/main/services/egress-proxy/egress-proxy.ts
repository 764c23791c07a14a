/**
 * The only way out of an environment whose network is enforced. Clients show a token; its policy
 * says what they reach, by tunnel or by plain HTTP request.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import {
  Admission,
  type AdmissionRules,
  type EgressLogEntry,
  SetupCancelled,
} from './admission.ts';
import { systemResolve } from './dns-lookups.ts';
import { forwardHttp, HTTP_IDLE_TIMEOUT_MS, HTTP_OVERALL_TIMEOUT_MS } from './forwarded-request.ts';
import { HeldCounts } from './held-counts.ts';
import { ProxySockets } from './proxy-sockets.ts';
import { firstClose } from './proxy-streams.ts';
import { parseAbsoluteUrl, parseAuthority, targetOf } from './proxy-target.ts';
import { jsonReply, Refusal, rawReply } from './refusal.ts';
import { pipeTunnel } from './tunnel.ts';

export type { EgressLogEntry };

const DEFAULT_CONNECT_TIMEOUT_MS = 10_000;
const DEFAULT_DNS_TIMEOUT_MS = 10_000;
const TUNNEL_MAX_PER_TOKEN = 32;
/**
 * Requests on one connection. Package managers send ten ahead; thousands would hold up the whole
 * application, which reads them all at once.
 */
const UNANSWERED_MAX = 16;
const PLAIN_TARGET = 'absolute-form http:// request-target required (use CONNECT for https)';

export interface EgressProxyOptions extends Partial<AdmissionRules> {
  /** On which the proxy listens. */
  readonly host: string;
  readonly port?: number;
  readonly policyFor: AdmissionRules['policyFor'];
  readonly tunnelIdleTimeoutMs?: number;
  readonly tunnelOverallTimeoutMs?: number;
}

export interface EgressProxyHandle {
  readonly host: string;
  readonly port: number;
  /** Cuts what the token's policy no longer allows; call it after every change of a policy. */
  revalidate(token: string): void;
  close(): Promise<void>;
}

export async function startEgressProxy(options: EgressProxyOptions): Promise<EgressProxyHandle> {
  // An upload may take as long as any other request.
  const server = createServer({ requestTimeout: HTTP_OVERALL_TIMEOUT_MS });
  const proxy = new EgressProxy(server, options);
  server.listen(options.port ?? 0, options.host);
  await once(server, 'listening');
  server.on('error', () => {});
  const address = server.address();
  if (address && typeof address === 'object') {
    return {
      host: address.address,
      port: address.port,
      revalidate: token => proxy.revalidate(token),
      close: () => proxy.close(),
    };
  }
  await proxy.close();
  throw new Error('egress proxy: server has no TCP address');
}

class EgressProxy {
  readonly #options: EgressProxyOptions;
  readonly #sockets: ProxySockets;
  readonly #admission: Admission;
  readonly #unanswered = new HeldCounts<Socket>();

  constructor(server: Server, options: EgressProxyOptions) {
    this.#options = options;
    this.#sockets = new ProxySockets(server);
    const rules = {
      onLog: () => {},
      resolve: systemResolve,
      connectTimeoutMs: DEFAULT_CONNECT_TIMEOUT_MS,
      dnsTimeoutMs: DEFAULT_DNS_TIMEOUT_MS,
      tunnelMaxPerToken: TUNNEL_MAX_PER_TOKEN,
      upstreamPort: () => undefined,
      ...options,
    };
    this.#admission = new Admission(rules, this.#sockets);
    server.on('connect', (request, _, head) => void this.#handleConnect(request, head));
    server.on('request', (request, response) => void this.#handleRequest(request, response));
  }

  revalidate(token: string): void {
    this.#admission.revalidate(token);
  }

  close(): Promise<void> {
    return this.#sockets.close();
  }

  async #handleConnect(request: IncomingMessage, head: Buffer): Promise<void> {
    const { socket, headers } = request;
    try {
      const target = parseAuthority(request.url ?? '');
      if (!target) throw new Refusal(400, 'bad request', 'invalid CONNECT target');
      const entry = await this.#admission.admit({
        method: 'CONNECT',
        target,
        credentials: headers['proxy-authorization'],
        client: { socket, closed: firstClose(socket), destroy: () => socket.destroy() },
      });
      pipeTunnel({
        client: socket,
        upstream: entry.upstream,
        head,
        idleMs: this.#options.tunnelIdleTimeoutMs ?? HTTP_IDLE_TIMEOUT_MS,
        overallMs: this.#options.tunnelOverallTimeoutMs ?? HTTP_OVERALL_TIMEOUT_MS,
        acceptServerName: name => this.#admission.acceptServerName(entry, name),
      });
    } catch (error) {
      if (error instanceof Refusal) rawReply(socket, error);
      else socket.destroy();
    }
  }

  async #handleRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { socket } = request;
    if (this.#unanswered.of(socket) >= UNANSWERED_MAX) socket.destroy();
    if (socket.destroyed) return;
    // An answer that waits behind another on its connection doesn't hear of the connection's end.
    const closed = firstClose(response, socket);
    closed.addEventListener('abort', this.#unanswered.hold(socket));
    try {
      const url = parseAbsoluteUrl(request.url ?? '');
      if (!url) throw new Refusal(400, 'bad request', PLAIN_TARGET);
      const { upstream } = await this.#admission.admit({
        method: 'HTTP',
        target: targetOf(url),
        credentials: request.headers['proxy-authorization'],
        client: { socket, closed, destroy: () => response.destroy() },
      });
      forwardHttp({ request, response, url, upstream, closed });
    } catch (error) {
      if (error instanceof SetupCancelled || response.headersSent) response.destroy();
      else jsonReply(request, response, refusalOf(error));
    }
  }
}

function refusalOf(error: unknown): Refusal {
  return error instanceof Refusal ? error : new Refusal(500, 'proxy failure');
}
