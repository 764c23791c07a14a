/** What somebody inside an environment may try in order to reach more than was allowed. */
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { AUTHORIZED, FULL, SITE, serveHttp, serveTcp, startProxy } from './fixtures/proxy.ts';

test.each([
  '127.0.0.1',
  '2130706433',
  '0177.0.0.1',
  '0x7f000001',
  '0x7f.1',
  '127.1',
  '127.0.0.1.',
  '%31%32%37.0.0.1',
  '[::1]',
  '[::ffff:127.0.0.1]',
  '[::ffff:7f00:1]',
  '[64:ff9b::7f00:1]',
  '169.254.169.254',
  'localhost',
  'LOCALHOST.',
  'x.localhost',
  'leads-here.example',
])('in mode "full" %s stays closed', async host => {
  const { send } = await startProxy(FULL, await serveTcp(socket => socket.end('reached')));
  const refused = /^HTTP\/1.1 403 Forbidden\r\n.*"reason":"private-address"/s;
  expect(await send(`CONNECT ${host}:443 HTTP/1.1`, AUTHORIZED)).toMatch(refused);
  const plain = `GET http://${host}/ HTTP/1.1`;
  expect(await send(plain, 'Host: a', AUTHORIZED, 'Connection: close')).toMatch(refused);
});

test('a name is looked up once, and what was checked is what is dialled', async () => {
  const reached = vi.fn();
  const port = await serveTcp(reached);
  // Public at first, then this computer.
  const resolve = vi.fn(async () => ['127.0.0.1']).mockResolvedValueOnce(['192.0.2.1']);
  const { send } = await startProxy(FULL, port, { resolve, connectTimeoutMs: 100 });
  const answer = await send('CONNECT rebinding.example HTTP/1.1', AUTHORIZED);
  expect(answer).toMatch(/^HTTP\/1.1 502 .*"connect"/s);
  expect(resolve).toHaveBeenCalledTimes(1);
  expect(reached).not.toHaveBeenCalled();
});

/** Everything that the server at the far end receives. */
async function receiving(answer = 'HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok') {
  const received: string[] = [];
  const port = await serveTcp(socket => {
    socket.on('data', chunk => {
      received.push(`${chunk}`);
      if (received.length === 1) socket.write(answer);
    });
  });
  return { ...(await startProxy(SITE, port)), received };
}

test('the server hears the name that was allowed, and nothing that was meant for the proxy', async () => {
  const { send, received } = await receiving(
    'HTTP/1.1 200 Fine\r\nProxy-Secret: 1\r\nX-Hop: 1\r\nConnection: x-hop\r\nContent-Length: 2\r\n\r\nok',
  );
  const answer = await send(
    'GET http://user:word@site.local/a%0d%0aX-Injected:%201?b HTTP/1.1',
    'Host: evil.example',
    AUTHORIZED,
    'Proxy-Other: 1',
    'Connection: X-Mine, close',
    'X-Mine: 1',
    'X-Kept: 1',
    'Upgrade: websocket',
  );
  expect(answer).toMatch(/^HTTP\/1.1 200 Fine\r\n.*ok$/s);
  expect(answer).not.toMatch(/proxy-secret|x-hop/i);
  expect(received.join('')).toBe(
    'GET /a%0d%0aX-Injected:%201?b HTTP/1.1\r\nhost: site.local\r\nx-kept: 1\r\nconnection: keep-alive\r\n\r\n',
  );
});

const SMUGGLED = 'GET /smuggled HTTP/1.1\r\nHost: evil.example\r\n\r\n';

test.each([
  ['two lengths', ['Content-Length: 0', `Content-Length: ${SMUGGLED.length}`]],
  ['a length and chunks', ['Content-Length: 0', 'Transfer-Encoding: chunked']],
  ['chunks that are not the last coding', ['Transfer-Encoding: chunked, identity']],
  ['a folded header', ['X-Folded: a', ' Transfer-Encoding: chunked']],
  ['a blank before the colon', ['Transfer-Encoding : chunked']],
])('%s: the request goes nowhere', async (_, headers) => {
  const { send, received } = await receiving();
  const line = 'POST http://site.local/ HTTP/1.1';
  const answer = await send(line, 'Host: x', AUTHORIZED, ...headers, '', SMUGGLED);
  expect(answer).toMatch(/^HTTP\/1.1 400 /);
  expect(received).toEqual([]);
});

test.each([
  ['its length as a header of the connection', 'Connection: content-length, close', SMUGGLED],
  [
    'chunks',
    'Connection: close\r\nTransfer-Encoding: chunked',
    `${SMUGGLED.length.toString(16)}\r\n${SMUGGLED}\r\n0`,
  ],
])('the body of a GET with %s stays a body', async (_, header, body) => {
  const bodies: string[] = [];
  const port = await serveHttp(async (request, response) => {
    bodies.push(`${request.url} ${await text(request)}`);
    response.end('ok');
  });
  const { dial } = await startProxy(SITE, port);
  const length = body === SMUGGLED ? `Content-Length: ${body.length}\r\n` : '';
  const client = dial();
  client.write(
    `GET http://site.local/ HTTP/1.1\r\nHost: x\r\n${AUTHORIZED}\r\n${length}${header}\r\n\r\n${body}\r\n\r\n`,
  );
  expect(await text(client)).toMatch(/^HTTP\/1.1 200 OK/);
  expect(bodies).toEqual([`/ ${SMUGGLED}`]);
});

test('each of several requests on one connection is judged by itself', async () => {
  const { send, received } = await receiving();
  const answer = await send(
    'GET http://site.local/ HTTP/1.1',
    'Host: x',
    AUTHORIZED,
    '',
    'GET http://site.local/ HTTP/1.1',
    'Host: x',
    '',
    'GET http://evil.example/ HTTP/1.1',
    'Host: x',
    AUTHORIZED,
    'Connection: close',
  );
  expect(answer.match(/HTTP\/1.1 \d+/g)).toEqual(['HTTP/1.1 200', 'HTTP/1.1 407', 'HTTP/1.1 403']);
  expect(received).toHaveLength(1);
});

test('requests that wait behind another give their places back when the client leaves', async () => {
  const port = await serveHttp(() => {});
  const { dial, tunnel, log } = await startProxy(SITE, port, { tunnelMaxPerToken: 3 });
  const client = dial();
  client.write(`GET http://site.local/ HTTP/1.1\r\nHost: x\r\n${AUTHORIZED}\r\n\r\n`.repeat(3));
  await expect.poll(() => log).toHaveLength(3);
  await expect(tunnel()).rejects.toThrow('tunnel-limit');
  client.destroy();
  await vi.waitFor(() => tunnel());
});

test.each([
  ['an answer that is none', 'HTTP/1.1 099 Odd\r\n\r\n'],
  ['a status text that may not be sent', 'HTTP/1.1 200 a\x01b\r\nContent-Length: 0\r\n\r\n'],
  ['another protocol', 'HTTP/1.1 101 Switching\r\nUpgrade: x\r\nConnection: upgrade\r\n\r\n'],
  ['two lengths', 'HTTP/1.1 200 OK\r\nContent-Length: 1\r\nContent-Length: 2\r\n\r\nab'],
])('a server that sends %s harms nobody', async (_, answer) => {
  const { send } = await receiving(answer);
  const line = 'GET http://site.local/ HTTP/1.1';
  const said = await send(line, 'Host: x', AUTHORIZED, 'Connection: close');
  expect(said).toMatch(/^HTTP\/1.1 502 .*"reason":"request"/s);
});

const hello = (name: string) => {
  const size = name.length;
  const extension = [0, 0, 0, size + 5, 0, size + 3, 0, 0, size];
  const body = [3, 3, ...Array(32).fill(0), 0, 0, 2, 0x13, 1, 1, 0, 0, extension.length + size];
  const message = [...body, ...extension];
  const length = message.length + size;
  return Buffer.concat([
    Buffer.from([22, 3, 1, 0, length + 4, 1, 0, 0, length, ...message]),
    Buffer.from(name),
  ]);
};

test('a server name sent byte by byte reaches the server only when it may', async () => {
  const { tunnel, received, log } = await receiving('');
  for (const name of ['site.local', 'evil.example']) {
    const client = (await tunnel()).setNoDelay(true);
    for (const byte of hello(name)) {
      client.write(Buffer.from([byte]));
      await new Promise(setImmediate);
    }
    if (name === 'evil.example') expect(await text(client).catch(() => '')).toBe('');
  }
  expect(log.at(-1)).toBe('CONNECT evil.example:443 sni-mismatch');
  await expect.poll(() => received).toEqual([`${hello('site.local')}`]);
});

test('bytes right behind the request for a tunnel are held back like all others', async () => {
  const { dial, received, log } = await receiving('');
  const client = dial();
  client.write(`CONNECT site.local HTTP/1.1\r\n${AUTHORIZED}\r\n\r\n`);
  client.write(hello('evil.example'));
  await text(client).catch(() => '');
  expect(log.at(-1)).toBe('CONNECT evil.example:443 sni-mismatch');
  // A beginning that never becomes a whole ClientHello doesn't pass either.
  const half = dial();
  half.write(`CONNECT site.local HTTP/1.1\r\n${AUTHORIZED}\r\n\r\n`);
  half.end(hello('site.local').subarray(0, 50));
  await text(half).catch(() => '');
  expect(received).toEqual([]);
});
