import type { Server } from 'node:http';
import type { Socket } from 'node:net';
import { HeldCounts } from './held-counts.ts';

const MAX_CONNECTIONS = 512;

/** Every connection of the proxy, to clients and from it, so that none outlives it. */
export class ProxySockets {
  /** Clients that have a connection to somewhere, or get one. */
  readonly served = new HeldCounts<Socket>();
  readonly #server: Server;
  readonly #open = new Set<Socket>();
  /** In the order in which they came. */
  readonly #clients = new Set<Socket>();
  #closing: Promise<void> | null = null;

  constructor(server: Server) {
    this.#server = server;
    server.on('connection', socket => {
      this.track(socket);
      this.#clients.add(socket);
      socket.once('close', () => this.#clients.delete(socket));
      if (this.#clients.size > MAX_CONNECTIONS) this.#makeRoom();
    });
  }

  get closed(): boolean {
    return this.#closing !== null;
  }

  track(socket: Socket): void {
    // Whoever uses the socket hears of its end; an error that nobody hears would end the application.
    socket.on('error', () => {});
    // Each of the requests that wait on one connection listens for its end.
    socket.setMaxListeners(0);
    if (this.closed) {
      socket.destroy();
      return;
    }
    this.#open.add(socket);
    socket.once('close', () => this.#open.delete(socket));
  }

  close(): Promise<void> {
    if (this.#closing) return this.#closing;
    const { promise, resolve } = Promise.withResolvers<void>();
    this.#closing = promise;
    this.#server.close(() => resolve());
    for (const socket of this.#open) socket.destroy();
    return promise;
  }

  /**
   * Whoever has been here longest without being served goes: an environment that only holds
   * connections open must not keep out the others. When all are served, that is the newest.
   */
  #makeRoom(): void {
    const idle = this.#clients.values().find(client => this.served.of(client) === 0);
    if (!idle) return;
    this.#clients.delete(idle);
    idle.destroy();
  }
}
