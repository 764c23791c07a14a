import { once } from 'node:events';
import { createServer, type Socket } from 'node:net';

/** A port of this computer that is open at once; what answers on it may come later. */
export class LoopbackPort {
  readonly #serve = Promise.withResolvers<(connection: Socket) => void>();
  readonly #server = createServer(async connection => {
    // Browsers drop connections that they have no use for.
    connection.on('error', () => {});
    (await this.#serve.promise)(connection);
  });

  async open(): Promise<number> {
    this.#server.listen(0, '127.0.0.1');
    await once(this.#server, 'listening');
    const address = this.#server.address();
    if (address === null || typeof address === 'string') throw new Error('no port for the pages');
    return address.port;
  }

  answerWith(serve: (connection: Socket) => void): void {
    this.#serve.resolve(serve);
  }

  close(): void {
    this.#server.close();
  }
}
