/** The established streams: tunnels and forwarded requests, each with both of its ends. */
import type { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { endThenDestroy } from './closing.ts';
import type { ProxyTarget } from './proxy-target.ts';

/** The client's end of a stream. */
export interface ProxyClient {
  /** Which it may share with other requests. */
  readonly socket: Socket;
  readonly closed: AbortSignal;
  destroy(): void;
}

export interface ProxyStreamEntry {
  readonly token: string;
  readonly target: ProxyTarget;
  /** Those the target had when it was checked. */
  readonly addresses: readonly string[];
  readonly client: ProxyClient;
  readonly upstream: Socket;
  /** For which a tunnel's client asked within TLS. */
  serverName: string | null;
}

/** Of each token: whoever comes and goes quickly must not use up the computer's connections. */
const LEAVING_MAX = 32;

export class ProxyStreams {
  readonly #entries = new Set<ProxyStreamEntry>();
  /** Their clients are gone, and the far ends may still take what is on its way. */
  readonly #leaving = new Set<ProxyStreamEntry>();

  /** The far end goes with the client's. */
  add(entry: ProxyStreamEntry): void {
    this.#entries.add(entry);
    entry.client.closed.addEventListener('abort', () => {
      this.#entries.delete(entry);
      this.#leave(entry);
    });
  }

  /** Cuts the token's streams that may no longer be. */
  revalidate(token: string, mayStay: (entry: ProxyStreamEntry) => boolean): void {
    for (const entry of this.#entries) {
      if (entry.token !== token || mayStay(entry)) continue;
      this.#entries.delete(entry);
      entry.client.destroy();
      entry.upstream.destroy();
    }
  }

  #leave(entry: ProxyStreamEntry): void {
    const { token, upstream } = entry;
    if (upstream.closed) return;
    this.#leaving.add(entry);
    upstream.once('close', () => this.#leaving.delete(entry));
    endThenDestroy(upstream);
    const ofToken = [...this.#leaving].filter(leaving => leaving.token === token);
    for (const oldest of ofToken.slice(0, -LEAVING_MAX)) oldest.upstream.destroy();
  }
}

/** Tells of the first of them that closes. */
export function firstClose(...ends: readonly EventEmitter[]): AbortSignal {
  const closing = new AbortController();
  const close = () => {
    for (const end of ends) end.off('close', close);
    closing.abort();
  };
  for (const end of ends) end.once('close', close);
  return closing.signal;
}
