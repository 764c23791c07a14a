/**
 * The router as sandboxed engines see it: a small server on this computer that takes their own
 * tokens and puts the user's key in, which never enters a sandbox.
 */
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { NETWORK_RETRY_DELAYS_MS } from '../../../domain/account/router-errors.ts';
import type { RelayUsage } from '../../../domain/chats/chat-records.ts';
import { sameSecret } from '../../../shared/node/same-secret.ts';
import { tarnClient } from '../../../shared/tarn-client.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { forgetSecret, rememberSecret } from '../log/secrets.ts';
import { BodyBudget } from './body-budget.ts';
import { Refusal, refuse } from './refusal.ts';
import { routerHeaders } from './relay-headers.ts';
import { isCompletion, relayPathAllowed, routerUrl } from './relay-paths.ts';
import { RelayedRequest, type RelayRetry, type RelayServices } from './relayed-request.ts';
import { RouterConnection } from './router-connection.ts';
import { presentedSandboxToken } from './sandbox-token.ts';

const MAX_BODY_BYTES = 64 * 1024 * 1024;
const TOTAL_BODY_BYTES = 2 * MAX_BODY_BYTES;
const TIMEOUT_MS = 16 * 60_000;
const HEADERS_TIMEOUT_MS = 30_000;
const TOKEN_BYTES = 24;

interface RelayTarget {
  /** The router's address. */
  readonly origin: string;
  /** The user's own key. */
  readonly key: string;
}

export interface RelayOptions {
  readonly host: string;
  readonly port?: number;
  /** Asked for every request; null when nobody is signed in. */
  readonly target: () => RelayTarget | null;
  readonly onUsage?: (usage: RelayUsage) => void;
  /** Null when the request no longer waits. */
  readonly onRetry?: (sessionId: string | null, retry: RelayRetry | null) => void;
  /** True while an answer is read on after its engine has hung up. */
  readonly onDrain?: (sessionId: string | null, draining: boolean) => void;
  /** The requests of such a session are refused as too large, and cost nothing. */
  readonly isOutOfContext?: (sessionId: string) => boolean;
  readonly log?: (line: string) => void;
  /** Logs every phase of completions. */
  readonly trace?: boolean;
  /** How long the router may be silent. */
  readonly timeoutMs?: number;
  readonly bodyBudgetBytes?: number;
  readonly retryDelaysMs?: readonly number[];
  readonly client?: () => string;
}

export interface RelayHandle {
  readonly host: string;
  readonly port: number;
  /** A token for one engine, which sends it behind the prefix of sandbox keys. */
  issue(): string;
  /** Cuts what still runs with the token. */
  revoke(token: string): void;
  close(): Promise<void>;
}

export async function startRouterRelay(options: RelayOptions): Promise<RelayHandle> {
  const server = createServer({
    requestTimeout: 0,
    keepAliveTimeout: 0,
    headersTimeout: HEADERS_TIMEOUT_MS,
  });
  server.listen(options.port ?? 0, options.host);
  await once(server, 'listening');
  return new RouterRelay(server, options);
}

class RouterRelay implements RelayHandle {
  readonly host: string;
  readonly port: number;
  readonly #server: Server;
  readonly #options: RelayOptions;
  readonly #services: RelayServices;
  readonly #running = new Map<string, Set<RelayedRequest>>();
  #closed: Promise<unknown> | null = null;
  #traced = 0;

  constructor(server: Server, options: RelayOptions) {
    this.host = options.host;
    this.port = (server.address() as AddressInfo).port;
    this.#server = server;
    this.#options = options;
    const { bodyBudgetBytes = TOTAL_BODY_BYTES, log = () => {} } = options;
    this.#services = {
      router: new RouterConnection(options.timeoutMs ?? TIMEOUT_MS),
      budget: new BodyBudget(bodyBudgetBytes),
      maxBodyBytes: Math.min(MAX_BODY_BYTES, bodyBudgetBytes),
      retryDelaysMs: options.retryDelaysMs ?? NETWORK_RETRY_DELAYS_MS,
      log,
      onUsage: options.onUsage,
      onRetry: options.onRetry,
      onDrain: options.onDrain,
      isOutOfContext: options.isOutOfContext,
    };
    // Each of the requests that an engine sends ahead listens for the end of their connection.
    server.on('connection', socket => socket.setMaxListeners(0));
    server.on('request', (request, response) => void this.#receive(request, response));
    server.on('error', error => log(`relay failed: ${messageOf(error)}`));
  }

  issue(): string {
    if (this.#closed) throw new Error('relay-closed');
    const token = randomBytes(TOKEN_BYTES).toString('base64url');
    rememberSecret(token);
    this.#running.set(token, new Set());
    return token;
  }

  revoke(token: string): void {
    const requests = this.#running.get(token);
    if (!requests) return;
    this.#running.delete(token);
    forgetSecret(token);
    for (const request of requests) request.cut();
  }

  async close(): Promise<void> {
    this.#closed ??= this.#end();
    await this.#closed;
  }

  async #end(): Promise<void> {
    const closed = once(this.#server, 'close');
    this.#server.close();
    for (const token of this.#running.keys()) this.revoke(token);
    this.#server.closeAllConnections();
    this.#services.router.close();
    await closed;
  }

  #receive(request: IncomingMessage, response: ServerResponse): void {
    try {
      const requests = this.#requestsOf(request);
      const upstream = this.#upstreamOf(request);
      const relayed = new RelayedRequest(this.#services, { request, response, ...upstream });
      requests.add(relayed);
      void relayed.run().then(() => requests.delete(relayed));
    } catch (error) {
      if (!(error instanceof Refusal)) this.#services.log(`relay failed: ${messageOf(error)}`);
      refuse(request, response, error instanceof Refusal ? error : new Refusal(502));
    }
  }

  /** What runs with the token that the request carries. */
  #requestsOf({ headersDistinct }: IncomingMessage): Set<RelayedRequest> {
    const presented = presentedSandboxToken(headersDistinct);
    if (presented !== null) {
      for (const [token, requests] of this.#running) {
        if (sameSecret(presented, token)) return requests;
      }
    }
    throw new Refusal(401, 'Invalid sandbox key');
  }

  #upstreamOf({ method = 'GET', url: requestTarget = '', headers }: IncomingMessage) {
    const [path = ''] = requestTarget.split('?', 1);
    if (!relayPathAllowed(method, path)) {
      throw new Refusal(403, 'Path not available from the sandbox');
    }
    const target = this.#options.target();
    if (!target) throw new Refusal(401, 'Not signed in');
    const url = routerUrl(target.origin, requestTarget);
    if (!url) throw new Refusal(502);
    const { client = tarnClient } = this.#options;
    const own = { key: target.key, host: url.host, client: client() };
    const completion = isCompletion(method, path);
    return {
      upstream: { method, url, headers: routerHeaders(headers, own) },
      key: target.key,
      completion,
      trace: completion && this.#options.trace ? this.#tracer() : () => {},
    };
  }

  #tracer(): (phase: string) => void {
    this.#traced += 1;
    const number = this.#traced;
    return phase => this.#services.log(`relay inference ${number}: ${phase}`);
  }
}
