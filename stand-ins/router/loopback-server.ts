/**
 * The stand-in's place on this computer. It is taken at once, with little code, so that whoever needs
 * only the address need not wait for the rest; early requests do.
 */
import { randomInt } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { codeOf, tolerateMissing } from '../../src/shared/node/file-errors.ts';

export const LOOPBACK = '127.0.0.1';
/** Below the ports that systems give to outgoing connections, so that it is free at the next start. */
const LASTING_PORTS = [20_000, 32_000] as const;

export interface LoopbackPlace {
  /** Keeps the port from one start to the next. */
  readonly folder?: string;
  readonly port?: number;
}

export class LoopbackServer implements AsyncDisposable {
  readonly url: string;
  readonly port: number;
  readonly #server: Server;
  readonly #listener = Promise.withResolvers<RequestListener>();

  constructor(server: Server, port: number) {
    this.url = `http://${LOOPBACK}:${port}`;
    this.port = port;
    this.#server = server;
    server.on('request', async (request, response) => {
      (await this.#listener.promise)(request, response);
    });
  }

  answerWith(listener: RequestListener): void {
    this.#listener.resolve(listener);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    if (!this.#server.listening) return;
    const closed = once(this.#server, 'close');
    this.#server.close();
    this.#server.closeAllConnections();
    await closed;
  }
}

export async function listenOnLoopback({ folder, port }: LoopbackPlace): Promise<LoopbackServer> {
  const file = folder ? join(folder, 'port') : null;
  const kept = file ? Number(tolerantRead(file)) : 0;
  const server = createServer();
  const wished = port ?? (kept || (file ? randomInt(...LASTING_PORTS) : 0));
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
  return new LoopbackServer(server, given);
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
