/** The established streams: tunnels and forwarded requests, each with both of its ends. */
import type { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { endThenDestroy } from './closing.ts';
import type { ProxyTarget } from './proxy-target.ts';

/** The client's end of a stream. */
export interface ProxyClient {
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

export class ProxyStreams {
  readonly #entries = new Set<ProxyStreamEntry>();

  /** The far end goes with the client's. */
  add(entry: ProxyStreamEntry): void {
    this.#entries.add(entry);
    entry.client.closed.addEventListener('abort', () => {
      this.#entries.delete(entry);
      endThenDestroy(entry.upstream);
    });
  }

  countOf(token: string): number {
    return this.#of(token).length;
  }

  /** Cuts the token's streams that may no longer be. */
  revalidate(token: string, mayStay: (entry: ProxyStreamEntry) => boolean): void {
    for (const entry of this.#of(token)) {
      if (mayStay(entry)) continue;
      this.#entries.delete(entry);
      entry.client.destroy();
      entry.upstream.destroy();
    }
  }

  #of(token: string): readonly ProxyStreamEntry[] {
    return [...this.#entries].filter(entry => entry.token === token);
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
