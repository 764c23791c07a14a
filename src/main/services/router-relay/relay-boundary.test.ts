/** What an engine may try in order to reach more than it was given. */
import { setTimeout as pause } from 'node:timers/promises';
import { brotliCompressSync, deflateSync, gzipSync, zstdCompressSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { relayTo, serve, USER_KEY } from './fixtures/relay.ts';

test('passes on what an engine needs, with the key of the user and without its own', async () => {
  const seen: unknown[] = [];
  const router = await serve(({ url, rawHeaders }, response) => {
    seen.push(url, rawHeaders.join(' ').toLowerCase());
    response.writeHead(418, { 'x-kept': 'yes', 'x-own': 'no', connection: 'x-own' }).end('short');
  });
  const { send, key } = await relayTo(`${router}/below/`, { client: () => 'tarn-verdal/1' });
  const answer = await send(
    'GET /v1/models?output=text HTTP/1.1',
    'Host: relay',
    `X-Api-Key: ${key}`,
    'X-Session-Id: session',
    'X-Tarn-Client: forged',
    'X-Engine: kept',
    'X-Hop: not kept',
    'Connection: close, X-Hop',
  );
  expect(answer).toMatch(/^HTTP\/1.1 418 .*x-kept: yes.*short/s);
  expect(answer).not.toContain('x-own');
  const [url, headers] = seen;
  expect(url).toBe('/v1/models?output=text');
  expect(headers).toContain(`authorization bearer ${USER_KEY}`);
  expect(headers).toContain(`host ${new URL(router).host}`);
  expect(headers).toContain('x-engine kept');
  expect(headers).toContain('x-tarn-client tarn-verdal/1');
  expect(headers).not.toMatch(/_sbx_|x-api-key|x-session-id|forged|x-hop/);
});

test('the key goes nowhere but to the allowed paths of the router', async () => {
  const received: unknown[] = [];
  const elsewhere = await serve(({ url }, response) => response.end(`${received.push(url)}`));
  const router = await serve(({ url }, response) => response.end(`${received.push(url)}`));
  const { host } = new URL(elsewhere);
  const { send, key } = await relayTo(router);
  const ask = (line: string, ...headers: readonly string[]) =>
    send(`${line} HTTP/1.1`, 'Host: relay', 'Connection: close', ...headers);
  const bearer = `Authorization: Bearer ${key}`;

  const targets = [
    `GET ${elsewhere}/v1/models`,
    `GET //${host}/v1/models`,
    `GET \\\\${host}/v1/models`,
    `GET /\\${host}/v1/models`,
    `GET @${host}/v1/models`,
    'GET /v1/../app/v1/key',
    'GET /v1/x/../models',
    'GET /v1%2Fmodels',
    'GET /v1/models/',
    'GET /v1/models#/',
    'GET /v1/credits',
    'GET /v1/chat/completions',
    'POST /v1/models',
    'DELETE /v1/models',
    'OPTIONS *',
  ];
  for (const line of targets) {
    const answer = await ask(line, bearer);
    expect(answer, line).toMatch(/^HTTP\/1.1 40[03] /);
  }
  expect(await ask(`CONNECT ${host}`, bearer)).toBe('');
  const refused = await ask('GET /v1/credits?/v1/models', bearer);
  expect(refused).toContain('Content-Type: application/json');
  const message = 'Path not available from the sandbox';
  expect(refused).toContain(JSON.stringify({ error: { code: 403, message, type: 'tarn_error' } }));

  const keys = [
    [],
    ['Authorization: Bearer tv_sbx_'],
    ['Authorization: Bearer tv_sbx_guess'],
    [`Authorization: Basic ${key}`],
    ['Authorization: Bearer other', `X-Api-Key: ${key}`],
    [bearer, 'X-Api-Key: tv_sbx_other'],
    [bearer, 'Authorization: Bearer other'],
    [`X-Api-Key: ${key}`, `X-Api-Key: ${key}`],
  ];
  for (const headers of keys) {
    const answer = await ask('GET /v1/models', ...headers);
    expect(answer, headers.join()).toMatch(/^HTTP\/1.1 401 .*Invalid sandbox key/s);
  }
  expect(received).toEqual([]);

  // A wish to leave the protocol is passed over.
  const upgrade = await send(
    'GET /v1/models HTTP/1.1',
    'Host: relay',
    bearer,
    'Upgrade: websocket',
    'Connection: upgrade, close',
  );
  expect(upgrade).toMatch(/^HTTP\/1.1 200 /);
  expect(received).toEqual(['/v1/models']);
});

test('a body that lies about its length reaches nobody', async () => {
  const bodies: string[] = [];
  const router = await serve(async (request, response) => {
    bodies.push((await request.toArray()).join(''));
    response.end('{}');
  });
  const { send, key } = await relayTo(router, { bodyBudgetBytes: 10 });
  const post = (headers: readonly string[], body: string) =>
    send(
      'POST /v1/messages HTTP/1.1',
      'Host: relay',
      `Authorization: Bearer ${key}`,
      ...headers,
      '',
      body,
    );
  const chunked = 'Transfer-Encoding: chunked';
  const close = 'Connection: close';
  expect(await post([chunked], '6\r\n123456\r\n6\r\n123456\r\n')).toMatch(/^HTTP\/1.1 413 /);
  expect(await post(['Content-Length: 11'], '')).toMatch(/^HTTP\/1.1 413 .*Request too large/s);
  expect(await post(['Content-Length: 2', 'Content-Length: 3'], '123')).toMatch(/^HTTP\/1.1 400 /);
  expect(await post(['Content-Length: 2', chunked], '123')).toMatch(/^HTTP\/1.1 400 /);
  expect(bodies).toEqual([]);
  // What follows the body is another request, and has to show a token of its own.
  const second = `123GET /v1/models HTTP/1.1\r\nHost: relay\r\n${close}`;
  expect(await post(['Content-Length: 3'], second)).toMatch(/^HTTP\/1.1 200 .*HTTP\/1.1 401 /s);
  expect(await post([chunked, close], '2\r\n45\r\n0')).toMatch(/^HTTP\/1.1 200 /);
  expect(bodies).toEqual(['123', '45']);
});

test.each<[string, number, string, (text: string) => Buffer]>([
  ['an error', 401, 'identity', Buffer.from],
  ['an error in the midst of a stream', 200, 'identity', Buffer.from],
  ['a gzip error', 400, 'gzip', gzipSync],
  ['a deflate error', 400, 'deflate', deflateSync],
  ['a brotli error', 500, 'br', brotliCompressSync],
  ['a zstd stream', 200, 'zstd', zstdCompressSync],
])('the key that %s repeats does not reach the engine', async (_, status, encoding, pack) => {
  const lookalike = `tv_${'x'.repeat(30)}`;
  const words = (key: string) => `data: {"error":"Ключ t${key}${key}, ${lookalike}"}\n\ntv_u`;
  const router = await serve(async (_, response) => {
    const body = pack(words(USER_KEY));
    response.writeHead(status, {
      'content-encoding': encoding,
      'content-length': body.length,
      'www-authenticate': `Bearer ${USER_KEY}`,
      'set-cookie': [`key=${USER_KEY}`],
    });
    // The pieces end in the midst of the key and of letters.
    for (let at = 0; at < body.length; at += 6) {
      response.write(body.subarray(at, at + 6));
      await pause(1);
    }
    response.end();
  });
  const { ask } = await relayTo(router, { onUsage: () => {} });
  const answer = await ask('/v1/messages', { method: 'POST' });
  expect([answer.status, await answer.text()]).toEqual([status, words('***')]);
  expect(answer.headers.get('www-authenticate')).toBe('Bearer ***');
  expect(answer.headers.getSetCookie()).toEqual(['key=***']);
});

test('an answer that cannot be searched for the key is not passed on', async () => {
  const router = await serve(({ url = '' }, response) => {
    const [, encoding] = url.split('?');
    response.writeHead(401, { 'content-encoding': encoding }).end(USER_KEY);
  });
  const { ask } = await relayTo(router);
  const unknown = await ask('/v1/models?compress');
  expect(unknown.status).toBe(401);
  expect(await unknown.text()).not.toContain(USER_KEY);
  await expect(ask('/v1/models?gzip').then(damaged => damaged.text())).rejects.toThrow();
});
