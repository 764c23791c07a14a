import { once } from 'node:events';
import { createServer, type Server, type Socket } from 'node:net';

/** A server whose connections each go on to another socket. */
export class Bridge {
  readonly server: Server;
  readonly #open = new Set<Socket>();
  #closed: Promise<void> | null = null;

  constructor(receive: (client: Socket) => void) {
    this.server = createServer({ allowHalfOpen: true }, client => {
      this.#own(client);
      if (this.isClosed) client.destroy();
      else receive(client);
    });
    // A listener that fails later has nobody left who waits for it.
    this.server.on('error', () => {});
  }

  get isClosed(): boolean {
    return this.#closed !== null;
  }

  splice(one: Socket, other: Socket): void {
    this.#own(other);
    const end = () => {
      one.destroy();
      other.destroy();
    };
    one.on('error', end);
    other.on('error', end);
    one.pipe(other);
    other.pipe(one);
  }

  close(release = async () => {}): Promise<void> {
    this.#closed ??= (async () => {
      const closed = once(this.server, 'close');
      this.server.close();
      for (const socket of this.#open) socket.destroy();
      await closed;
      await release();
    })();
    return this.#closed;
  }

  #own(socket: Socket): void {
    this.#open.add(socket);
    socket.on('error', () => {});
    socket.once('close', () => this.#open.delete(socket));
  }
}
