/** The one way to a connection: whatever a client asks for passes the same tests in one order. */
import type { Socket } from 'node:net';
import { ProxyDnsLookups, type Resolve } from './dns-lookups.ts';
import {
  decide,
  type EgressDecision,
  type EgressPolicy,
  PRIVATE_ADDRESS,
  reachesPrivate,
  SNI_MISMATCH,
  TUNNEL_LIMIT,
} from './egress-policy.ts';
import { HeldCounts } from './held-counts.ts';
import { isIPLiteral, normalizeHost } from './host-name.ts';
import { tokenFromHeader } from './proxy-credentials.ts';
import type { ProxySockets } from './proxy-sockets.ts';
import { type ProxyClient, type ProxyStreamEntry, ProxyStreams } from './proxy-streams.ts';
import type { ProxyTarget } from './proxy-target.ts';
import { Refusal, upstreamFailed } from './refusal.ts';
import { connectUpstream } from './upstream-connection.ts';

const TOKEN_PREVIEW_CHARS = 6;
const HOST_NAME_MAX = 253;
const PROXY_AUTHENTICATE = 'Basic realm="tarn"';

export interface EgressLogEntry {
  /** Milliseconds since the epoch. */
  readonly at: number;
  /** Its first characters only. */
  readonly token: string;
  readonly method: 'CONNECT' | 'HTTP';
  readonly host: string;
  readonly port: number;
  readonly decision: EgressDecision;
}

export interface AdmissionRules {
  /** Asked at every test; null for a token that isn't registered. */
  readonly policyFor: (token: string) => EgressPolicy | null;
  readonly onLog: (entry: EgressLogEntry) => void;
  readonly resolve: Resolve;
  /** Of each address. */
  readonly connectTimeoutMs: number;
  readonly dnsTimeoutMs: number;
  /** Connections of one token, and its outstanding look-ups of names. */
  readonly tunnelMaxPerToken: number;
  /** The port really dialled, when it isn't the one that was asked for and that the policy sees. */
  readonly upstreamPort: (host: string, port: number) => number | undefined;
}

export interface ProxyRequest {
  readonly method: EgressLogEntry['method'];
  readonly target: ProxyTarget;
  /** The Proxy-Authorization header. */
  readonly credentials: string | undefined;
  readonly client: ProxyClient;
}

/** Nobody waits for the connection any longer, or it is no longer allowed: there is no answer. */
export class SetupCancelled extends Error {}

export class Admission {
  readonly #rules: AdmissionRules;
  readonly #sockets: ProxySockets;
  readonly #streams = new ProxyStreams();
  /** Connections of each token, from their first test to their client's end. */
  readonly #places = new HeldCounts<string>();
  readonly #lookups: ProxyDnsLookups;

  constructor(rules: AdmissionRules, sockets: ProxySockets) {
    this.#rules = rules;
    this.#sockets = sockets;
    const { resolve, tunnelMaxPerToken, dnsTimeoutMs } = rules;
    this.#lookups = new ProxyDnsLookups(resolve, tunnelMaxPerToken, dnsTimeoutMs);
  }

  /** Fails with a `Refusal` that the client is to hear, or with `SetupCancelled`. */
  async admit(request: ProxyRequest): Promise<ProxyStreamEntry> {
    const { target, client } = request;
    const { token, policy } = this.#authenticate(request.credentials);
    const decision = decide(policy, target.host, target.port);
    if (!decision.allowed) throw this.#refused(token, request, decision);
    if (this.#atCapacity(token, target)) throw this.#refused(token, request, TUNNEL_LIMIT);
    const leave = this.#takePlace(token, client);
    try {
      const addresses = await this.#addressesOf(token, target);
      if (reachesPrivate(decision, target.host, addresses)) {
        throw this.#refused(token, request, PRIVATE_ADDRESS);
      }
      this.#log(token, request, decision);
      if (addresses.length === 0) throw upstreamFailed('dns');
      const upstream = await this.#connect(token, addresses, request);
      const entry = { token, target, addresses, client, upstream, serverName: null };
      this.#streams.add(entry);
      client.closed.addEventListener('abort', leave);
      return entry;
    } catch (error) {
      leave();
      throw error;
    }
  }

  /** A tunnel leads to one server: another name within TLS has to be allowed by itself. */
  acceptServerName(entry: ProxyStreamEntry, name: string): boolean {
    const serverName = normalizeHost(name);
    if (this.#serverNameAllowed(entry, serverName)) {
      entry.serverName = serverName;
      return true;
    }
    const target = { host: serverName, port: entry.target.port };
    this.#log(entry.token, { method: 'CONNECT', target }, SNI_MISMATCH);
    return false;
  }

  revalidate(token: string): void {
    this.#streams.revalidate(
      token,
      entry =>
        this.#permitted(token, entry.target, entry.addresses) &&
        (entry.serverName === null || this.#serverNameAllowed(entry, entry.serverName)),
    );
  }

  #authenticate(credentials: string | undefined) {
    const token = tokenFromHeader(credentials);
    const policy = token === null ? null : this.#rules.policyFor(token);
    if (token !== null && policy) return { token, policy };
    const header = { 'Proxy-Authenticate': PROXY_AUTHENTICATE };
    throw new Refusal(407, 'proxy authentication required', undefined, header);
  }

  #atCapacity(token: string, { host }: ProxyTarget): boolean {
    return (
      this.#places.of(token) >= this.#rules.tunnelMaxPerToken ||
      (!isIPLiteral(host) && !this.#lookups.hasCapacity(token))
    );
  }

  #takePlace(token: string, { socket }: ProxyClient): () => void {
    const held = [this.#places.hold(token), this.#sockets.served.hold(socket)];
    return () => {
      for (const letGo of held) letGo();
    };
  }

  /** None when the name is unknown, or nobody could say in time. */
  async #addressesOf(token: string, { host }: ProxyTarget): Promise<readonly string[]> {
    return isIPLiteral(host) ? [host] : this.#lookups.wait(token, host).catch(() => []);
  }

  async #connect(
    token: string,
    addresses: readonly string[],
    { target, client }: ProxyRequest,
  ): Promise<Socket> {
    const { upstreamPort, connectTimeoutMs } = this.#rules;
    const mayConnect = () =>
      !this.#sockets.closed && !client.closed.aborted && this.#permitted(token, target, addresses);
    const upstream = await connectUpstream({
      addresses,
      port: upstreamPort(target.host, target.port) ?? target.port,
      timeoutMs: connectTimeoutMs,
      sockets: this.#sockets,
      closed: client.closed,
      mayConnect,
    }).catch(() => null);
    if (!mayConnect()) {
      upstream?.destroy();
      throw new SetupCancelled();
    }
    if (!upstream) throw upstreamFailed('connect');
    return upstream;
  }

  /** Whether the connection may be, now that policies may have changed. */
  #permitted(token: string, { host, port }: ProxyTarget, addresses: readonly string[]): boolean {
    const decision = this.#currentDecision(token, host, port);
    return decision?.allowed === true && !reachesPrivate(decision, host, addresses);
  }

  #serverNameAllowed({ token, target }: ProxyStreamEntry, name: string): boolean {
    return name === target.host || !!this.#currentDecision(token, name, target.port)?.allowed;
  }

  /** Null when there is no policy or none that can be applied: that allows nothing. */
  #currentDecision(token: string, host: string, port: number): EgressDecision | null {
    try {
      const policy = this.#rules.policyFor(token);
      return policy && decide(policy, host, port);
    } catch {
      return null;
    }
  }

  #refused(
    token: string,
    request: Pick<ProxyRequest, 'method' | 'target'>,
    decision: Extract<EgressDecision, { allowed: false }>,
  ): Refusal {
    this.#log(token, request, decision);
    return decision === TUNNEL_LIMIT
      ? new Refusal(503, 'tunnel limit reached', decision.reason)
      : new Refusal(403, 'egress blocked', decision.reason);
  }

  #log(
    token: string,
    { method, target }: Pick<ProxyRequest, 'method' | 'target'>,
    decision: EgressDecision,
  ): void {
    const preview = token.slice(0, TOKEN_PREVIEW_CHARS);
    // No host has a longer name, and clients could fill the log with them faster than it is written.
    const host = target.host.slice(0, HOST_NAME_MAX);
    try {
      this.#rules.onLog({
        at: Date.now(),
        token: preview,
        method,
        host,
        port: target.port,
        decision,
      });
    } catch {
      // Whoever keeps the log must not decide over connections.
    }
  }
}
