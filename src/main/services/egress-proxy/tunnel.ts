/** Bytes in both directions, after a look at the server that the client asks for within TLS. */
import type { Socket } from 'node:net';
import { type ClientHelloScan, scanClientHello } from './client-hello.ts';
import { endThenDestroy } from './closing.ts';
import { Deadlines } from './deadlines.ts';

export interface Tunnel {
  readonly client: Socket;
  readonly upstream: Socket;
  /** What came right behind the request. */
  readonly head: Buffer;
  readonly idleMs: number;
  readonly overallMs: number;
  readonly acceptServerName: (name: string) => boolean;
}

export function pipeTunnel(tunnel: Tunnel): void {
  const { client, upstream, idleMs, overallMs } = tunnel;
  const cut = () => {
    deadlines.stop();
    client.destroy();
    upstream.destroy();
  };
  const deadlines = new Deadlines(idleMs, overallMs, cut);
  client.write('HTTP/1.1 200 Connection Established\r\n\r\n');
  client.on('data', deadlines.touch).on('error', () => upstream.destroy());
  client.once('close', () => deadlines.stop());
  upstream.on('data', deadlines.touch).on('error', () => client.destroy());
  upstream.once('close', () => endThenDestroy(client));
  // In some protocols the server speaks first.
  upstream.pipe(client);
  pipeAfterHello(tunnel, cut);
}

/** Of held pieces. Each takes more memory than a few bytes, and clients may send single ones. */
const PIECES_MAX = 64;

/** Holds the client's bytes back until it is known whom they are for. */
function pipeAfterHello({ client, upstream, head, acceptServerName }: Tunnel, cut: () => void) {
  let held: Buffer[] = [];
  let size = 0;
  let scan: ClientHelloScan = { kind: 'need-more', atLeast: 1 };
  const hold = (chunk: Buffer) => {
    held.push(chunk);
    size += chunk.length;
    if (held.length > PIECES_MAX) held = [Buffer.concat(held)];
    if (scan.kind === 'need-more' && size < scan.atLeast) return;
    const bytes = Buffer.concat(held);
    scan = scanClientHello(bytes);
    if (scan.kind === 'need-more') return;
    client.off('data', hold).off('end', end);
    if (mayPass(scan, acceptServerName)) {
      upstream.write(bytes);
      client.pipe(upstream);
    } else {
      cut();
    }
  };
  const end = () => (size > 0 ? cut() : upstream.end());
  client.on('data', hold).once('end', end);
  if (head.length > 0) hold(head);
  // The client may have said everything while the connection was being made.
  if (client.readableEnded && scan.kind === 'need-more') end();
}

function mayPass(
  scan: Exclude<ClientHelloScan, { kind: 'need-more' }>,
  acceptServerName: (name: string) => boolean,
): boolean {
  if (scan.kind !== 'client-hello') return scan.kind === 'not-tls';
  return scan.serverName === null || acceptServerName(scan.serverName);
}
