/**
 * The stand-in's place on this computer. It is taken at once, with little code, so that whoever needs
 * only the address need not wait for the rest; early requests do. One port speaks HTTP in the clear,
 * for the developer's browser, and over TLS, as the application wants it of a router.
 */
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type RequestListener } from 'node:http';
import { type AddressInfo, createServer as createPort, type Server, type Socket } from 'node:net';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { codeOf, tolerateMissing } from '../../src/shared/node/file-errors.ts';
import { type Certificate, keptCertificate, makeCertificate } from '../certificate.ts';
import { lastingPort } from '../lasting-port.ts';

export const LOOPBACK = '127.0.0.1';
/** The first byte of every TLS connection, and of no HTTP request. */
const TLS_HANDSHAKE = 22;

export interface LoopbackPlace {
  /** Keeps the port and the certificate from one start to the next. */
  readonly folder?: string;
  readonly port?: number;
}

type UpgradeListener = (request: IncomingMessage, socket: Duplex, head: Buffer) => void;

export class LoopbackServer implements AsyncDisposable {
  readonly url: string;
  readonly secureUrl: string;
  readonly port: number;
  readonly #folder: string | undefined;
  readonly #server: Server;
  readonly #sockets = new Set<Socket>();
  readonly #listener = Promise.withResolvers<RequestListener>();
  readonly #upgrade = Promise.withResolvers<UpgradeListener>();
  readonly #plain = this.#upgrading(
    createServer((request, response) => void this.#answer(request, response)),
  );
  #secure: Promise<Server> | undefined;
  #certificate: Promise<Certificate> | undefined;

  constructor(server: Server, port: number, folder?: string) {
    this.url = `http://${LOOPBACK}:${port}`;
    this.secureUrl = `https://${LOOPBACK}:${port}`;
    this.port = port;
    this.#folder = folder;
    this.#server = server;
    server.on('connection', (socket: Socket) => {
      this.#sockets.add(socket);
      socket.on('close', () => this.#sockets.delete(socket));
      socket.on('error', () => socket.destroy());
      socket.once('data', start => void this.#serve(socket, start));
    });
  }

  /** Made when it is first needed. */
  certificate(): Promise<Certificate> {
    this.#certificate ??= this.#folder
      ? keptCertificate(this.#folder, 'localhost')
      : makeCertificate('localhost');
    return this.#certificate;
  }

  answerWith(listener: RequestListener): void {
    this.#listener.resolve(listener);
  }

  upgradeWith(listener: UpgradeListener): void {
    this.#upgrade.resolve(listener);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    if (!this.#server.listening) return;
    const closed = once(this.#server, 'close');
    this.#server.close();
    for (const socket of this.#sockets) socket.destroy();
    await closed;
  }

  async #serve(socket: Socket, start: Buffer): Promise<void> {
    socket.pause();
    socket.unshift(start);
    const server = start[0] === TLS_HANDSHAKE ? await this.#secureServer() : this.#plain;
    server.emit('connection', socket);
    socket.resume();
  }

  #secureServer(): Promise<Server> {
    this.#secure ??= (async () => {
      const [{ createServer: createSecure }, { cert, key }] = await Promise.all([
        import('node:https'),
        this.certificate(),
      ]);
      return this.#upgrading(
        createSecure({ cert, key }, (request, response) => void this.#answer(request, response)),
      );
    })();
    return this.#secure;
  }

  #upgrading(server: Server): Server {
    return server.on('upgrade', async (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      (await this.#upgrade.promise)(request, socket, head);
    });
  }

  readonly #answer: RequestListener = async (request, response) => {
    (await this.#listener.promise)(request, response);
  };
}

export async function listenOnLoopback({ folder, port }: LoopbackPlace): Promise<LoopbackServer> {
  const file = folder ? join(folder, 'port') : null;
  const kept = file ? Number(tolerantRead(file)) : 0;
  const server = createPort();
  const wished = port ?? (kept || (file ? lastingPort() : 0));
  try {
    await listen(server, wished);
  } catch (error) {
    // Another program has it, or a start on the same folder that is about to give way to the first.
    if (codeOf(error) !== 'EADDRINUSE' || port !== undefined) throw error;
    await listen(server, 0);
  }
  const { port: given } = server.address() as AddressInfo;
  if (folder && file && (!kept || port !== undefined)) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(file, String(given));
  }
  return new LoopbackServer(server, given, folder);
}

async function listen(server: Server, port: number): Promise<void> {
  server.listen(port, LOOPBACK);
  await once(server, 'listening');
}

function tolerantRead(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    return tolerateMissing(error);
  }
}
