import type { Server } from 'node:http';
import type { Socket } from 'node:net';

const MAX_CONNECTIONS = 512;

/** Every connection of the proxy, to clients and from it, so that none outlives it. */
export class ProxySockets {
  readonly #server: Server;
  readonly #open = new Set<Socket>();
  #closing: Promise<void> | null = null;

  constructor(server: Server) {
    this.#server = server;
    server.maxConnections = MAX_CONNECTIONS;
    server.on('connection', socket => this.track(socket));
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
}
