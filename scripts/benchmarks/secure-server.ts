/** A process of its own: an HTTPS server, which tells its parent the port. */
import type { ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { certificate } from '../../src/main/services/egress-proxy/fixtures/certificate.ts';

const PIECE = Buffer.alloc(256 * 1024, 'x');
const waiting: ServerResponse[] = [];

const server = createServer(certificate, ({ url = '' }, response) => {
  const [wish, number] = url.split('/').slice(-2);
  if (wish === 'bytes') {
    Readable.from(pieces(Number(number))).pipe(response);
    return;
  }
  // Nobody gets an answer before everybody is connected.
  waiting.push(response);
  if (waiting.length < Number(number)) return;
  for (const answer of waiting.splice(0)) answer.end('here');
});
server.listen(0, '127.0.0.1', () => process.send?.((server.address() as AddressInfo).port));
process.once('disconnect', () => process.exit());

function* pieces(bytes: number) {
  for (let sent = 0; sent < bytes; sent += PIECE.length) yield PIECE;
}
