/**
 * A process of its own: a port that leads to the one that it is given, as if that were far away. It
 * tells its parent the port.
 */
import { type AddressInfo, connect, createServer } from 'node:net';

const [port = 0, roundTripMs = 0] = process.argv.slice(2).map(Number);

const line = createServer(client => {
  const server = connect(port, '127.0.0.1');
  for (const [from, to] of [
    [client, server],
    [server, client],
  ] as const) {
    // Small pieces would wait for others: no long line does that.
    from.setNoDelay(true);
    from.on('data', data => setTimeout(() => to.write(data), roundTripMs / 2));
    from.on('end', () => setTimeout(() => to.end(), roundTripMs / 2));
    from.on('error', () => to.destroy());
  }
});
line.listen(0, '127.0.0.1', () => process.send?.((line.address() as AddressInfo).port));
process.once('disconnect', () => process.exit());
