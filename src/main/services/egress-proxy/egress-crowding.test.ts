/** What one environment may try in order to keep the others, or the application, from their work. */
import { once } from 'node:events';
import type { Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { AUTHORIZED, SITE, serveTcp, startProxy } from './fixtures/proxy.ts';

test('connections that ask for nothing keep nobody out, and take no tunnel from anybody', async () => {
  const port = await serveTcp(socket => socket.pipe(socket));
  const { dial, tunnel } = await startProxy(SITE, port);
  const early = await tunnel();
  const idle = Array.from({ length: 600 }, () => dial().on('error', () => {}));
  await Promise.all(idle.map(socket => once(socket, 'connect')));
  for (const client of [early, await tunnel()]) {
    client.write('hello');
    expect(`${await once(client, 'data')}`).toBe('hello');
  }
});

test.each([
  [10, 10],
  [2000, 16],
])('of %i requests in one piece %i are judged', async (sent, judged) => {
  const { dial, log } = await startProxy(SITE);
  const client = dial();
  client.write(
    `GET http://evil.example/ HTTP/1.1\r\nHost: x\r\n${AUTHORIZED}\r\n\r\n`.repeat(sent),
  );
  client.end();
  await text(client).catch(() => '');
  expect(log).toHaveLength(judged);
});

test('servers that never hang up do not pile up behind a client that comes again and again', async () => {
  const servers = new Set<Socket>();
  const port = await serveTcp(socket => {
    socket.allowHalfOpen = true;
    servers.add(socket.once('close', () => servers.delete(socket)));
    socket.once('data', () => socket.write('HTTP/1.1 204 Done\r\n\r\n'));
  });
  const { dial } = await startProxy(SITE, port);
  const client = dial();
  for (let count = 0; count < 100; count += 1) {
    client.write(`GET http://site.local/ HTTP/1.1\r\nHost: x\r\n${AUTHORIZED}\r\n\r\n`);
    await once(client, 'data');
  }
  await vi.waitFor(() => {
    // Only by writing do they learn that nobody is there any longer.
    for (const socket of servers) socket.write('?');
    expect(servers.size).toBeLessThanOrEqual(32);
  });
});

test('a name that no host can have does not fill the log', async () => {
  const { send, log } = await startProxy(SITE);
  await send(`CONNECT ${'a.'.repeat(5000)}example HTTP/1.1`, AUTHORIZED);
  expect(log.join().length).toBeLessThan(300);
});
