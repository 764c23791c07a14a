/** Requests and sockets that are meant for an engine reach it as they are. */
import { type IncomingMessage, request as requestPlain } from 'node:http';
import { connect } from 'node:net';
import type { Duplex } from 'node:stream';
import type { Answer } from './answer.ts';

const LOOPBACK = '127.0.0.1';

export interface EngineTarget {
  readonly port: number;
  /** With the query, as the engine knows it. */
  readonly path: string;
  /** In place of the client's own password. */
  readonly authorization?: string;
}

export function passOn(incoming: IncomingMessage, target: EngineTarget): Promise<Answer> {
  const { promise, resolve, reject } = Promise.withResolvers<Answer>();
  const asked = requestPlain({
    host: LOOPBACK,
    port: target.port,
    path: target.path,
    method: incoming.method,
    headers: headersFor(incoming, target),
    agent: false,
  });
  asked.on('error', reject);
  asked.on('response', engine => {
    // A stream may last for days, and ends for the engine when the client has gone.
    engine.on('close', () => asked.destroy());
    resolve({ status: engine.statusCode ?? 502, headers: engine.rawHeaders, body: engine });
  });
  const hangUp = () => asked.destroy();
  incoming.socket.once('close', hangUp);
  // The client asks for more on the same socket.
  asked.once('close', () => incoming.socket.off('close', hangUp));
  incoming.pipe(asked);
  return promise;
}

export function passSocketOn(
  incoming: IncomingMessage,
  client: Duplex,
  head: Buffer,
  target: EngineTarget,
): void {
  const engine = connect(target.port, LOOPBACK);
  const headers = headersFor(incoming, target);
  const lines = [`${incoming.method} ${target.path} HTTP/1.1`];
  for (let index = 0; index < headers.length; index += 2) {
    lines.push(`${headers[index]}: ${headers[index + 1]}`);
  }
  engine.write(`${lines.join('\r\n')}\r\n\r\n`);
  engine.write(head);
  for (const [from, to] of [
    [client, engine],
    [engine, client],
  ] as const) {
    from.on('error', () => to.destroy());
    from.on('close', () => to.destroy());
    from.pipe(to);
  }
}

function headersFor({ rawHeaders }: IncomingMessage, { authorization }: EngineTarget): string[] {
  if (authorization === undefined) return rawHeaders;
  const kept = rawHeaders.filter(
    (_, index) => rawHeaders[index - (index % 2)]?.toLowerCase() !== 'authorization',
  );
  return [...kept, 'Authorization', authorization];
}
