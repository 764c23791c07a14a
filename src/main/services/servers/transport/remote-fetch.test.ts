import { createServer, type IncomingMessage, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { setImmediate } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, onTestFinished, test } from 'vitest';
import { type RemoteFetchOptions, remoteFetch } from './remote-fetch.ts';

const MIB = 1024 ** 2;

async function serve(listener: RequestListener, options: Partial<RemoteFetchOptions> = {}) {
  const asked: IncomingMessage[] = [];
  const server = createServer((request, response) => {
    asked.push(request);
    listener(request, response);
  });
  await new Promise<void>(ready => server.listen(0, '127.0.0.1', ready));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const transport = remoteFetch({ baseUrl: `${origin}/p`, ...options });
  onTestFinished(() => {
    transport.close();
    server.close().closeAllConnections();
  });
  return { origin, transport, asked, server };
}

/** Answers with that many bytes. */
function sized(bytes: number, type = 'application/json'): RequestListener {
  return (_, response) => {
    response.setHeader('content-type', type);
    response.end(Buffer.alloc(bytes, 'x'));
  };
}

test('asks nothing outside of its address, and nobody else says who asks', async () => {
  const options = { authorization: 'Basic own', generation: 3 };
  const { origin, transport, asked } = await serve((_, response) => response.end('{}'), options);
  const outside = ['/p2/x', '/', '/p/../x', '/p/%2e%2e/x'].map(path => origin + path);
  const user = `${origin.replace('//', '//me@')}/p/x`;
  for (const url of [...outside, user, 'https://127.0.0.1/p/x', 'x']) {
    await expect(transport(url)).rejects.toThrow('remote-endpoint-scope-mismatch');
  }
  expect(asked).toEqual([]);
  const headers = { authorization: 'Basic foreign', cookie: 'a=b', 'x-tarn-generation': '9' };
  expect(await (await transport(`${origin}/p/x`, { headers })).json()).toEqual({});
  expect(asked[0]?.headers).toMatchObject({
    authorization: 'Basic own',
    'x-tarn-generation': '3',
    'accept-encoding': 'identity',
  });
  expect(asked[0]?.headers.cookie).toBeUndefined();
});

test.each<[string, Record<string, string>, number]>([
  ['a redirect', { location: '/p/elsewhere' }, 302],
  ['an unchanged file', {}, 304],
  ['a packed answer', { 'content-encoding': 'gzip' }, 200],
])('%s is refused', async (_, headers, status) => {
  const { origin, transport, asked } = await serve((__, response) => {
    response.writeHead(status, headers).end();
  });
  const answer = transport(`${origin}/p/x`);
  await expect(answer).rejects.toThrow('remote-redirect-or-encoding-rejected');
  expect(asked).toHaveLength(1);
});

test.each<[string, string, RequestListener, string | number]>([
  ['an answer of 16 MiB', '/x', sized(16 * MIB), 16 * MIB],
  ['a longer one', '/x', sized(16 * MIB + 1), 'remote-response-too-large'],
  ['one that calls itself events', '/x', sized(17 * MIB, 'text/event-stream'), 'remote-response-'],
  ['a long history', '/session/s_1/message', sized(20 * MIB), 20 * MIB],
  ['a long line of events', '/event', sized(MIB, 'text/event-stream'), 'remote-event-too-large'],
  [
    'an event of many lines',
    '/event',
    (_, response) => {
      response.setHeader('content-type', 'text/event-stream');
      response.end('data: x\r\n'.repeat(200_000));
    },
    'remote-event-too-large',
  ],
  [
    'events without end',
    '/event',
    (_, response) => {
      response.setHeader('content-type', 'text/event-stream; charset=utf-8');
      response.end('data: x\r\n\r\n'.repeat(2 * MIB));
    },
    22 * MIB,
  ],
  [
    'an answer that breaks off',
    '/x',
    (_, response) => {
      response.setHeader('content-length', 10);
      response.write('half', () => response.destroy());
    },
    'remote-response-interrupted',
  ],
])('%s', async (_, path, listener, outcome) => {
  const { origin, transport } = await serve(listener);
  const body = (await transport(`${origin}/p${path}`)).arrayBuffer();
  if (typeof outcome === 'string') await expect(body).rejects.toThrow(outcome);
  else expect((await body).byteLength).toBe(outcome);
});

test.each<[string, string, RequestInit, boolean]>([
  ['a read', '/x', {}, true],
  ['a write', '/x', { method: 'POST', body: '{}' }, false],
  [
    'a control call that reads',
    '/tarn/control',
    { method: 'POST', body: JSON.stringify({ operation: 'projects.list' }) },
    true,
  ],
  [
    'a control call that changes something',
    '/tarn/control',
    { method: 'POST', body: JSON.stringify({ operation: 'projects.put' }) },
    false,
  ],
])('on a socket that the server has closed, %s', async (_, path, init, again) => {
  let calls = 0;
  const { origin, transport } = await serve(async (request, response) => {
    await text(request);
    calls += 1;
    if (calls === 2) request.socket.resetAndDestroy();
    else response.end('{}');
  });
  const url = `${origin}/p${path}`;
  await (await transport(url, init)).text();
  const answer = transport(url, init).then(response => response.text());
  if (again) expect(await answer).toBe('{}');
  else await expect(answer).rejects.toThrow('remote-connection-failed');
  expect(calls).toBe(again ? 3 : 2);
});

test('a deletion can name what was seen of the thing', async () => {
  const { origin, transport } = await serve(async (request, response) => {
    response.end(await text(request));
  });
  const answer = await transport(`${origin}/p/x`, { method: 'DELETE', body: '{"revision":1}' });
  expect(await answer.text()).toBe('{"revision":1}');
});

test('a new socket that breaks is no reason to ask again', async () => {
  const { origin, transport, asked } = await serve(request => request.socket.resetAndDestroy());
  await expect(transport(`${origin}/p/x`)).rejects.toThrow('remote-connection-failed');
  expect(asked).toHaveLength(1);
});

test('closing ends what is under way, and nothing is asked afterwards', async () => {
  const { origin, transport } = await serve((request, response) => {
    if (request.url?.endsWith('/event')) response.write('data: x\n\n');
  });
  const silent = transport(`${origin}/p/x`);
  const events = await transport(`${origin}/p/event`);
  const ends = expect(events.text()).rejects.toThrow('remote-response-interrupted');
  transport.close();
  await expect(silent).rejects.toMatchObject({
    message: 'remote-connection-failed',
    cause: { message: 'remote-transport-closed' },
  });
  await ends;
  await expect(transport(`${origin}/p/x`)).rejects.toThrow('remote-transport-closed');
});

test.each<[string, (url: string, init: RequestInit) => Parameters<typeof fetch>]>([
  ['an address', (url, init) => [url, init]],
  ['a request', (url, init) => [new Request(url, init)]],
])('who asked with %s can cancel it also after memory was cleared', async (_, asking) => {
  const arrived = Promise.withResolvers<void>();
  const { origin, transport } = await serve(() => arrived.resolve());
  const caller = new AbortController();
  const answer = transport(...asking(`${origin}/p/x`, { signal: caller.signal }));
  const ends = expect(answer).rejects.toMatchObject({ cause: { message: 'enough' } });
  await arrived.promise;
  setFlagsFromString('--expose-gc');
  const clearMemory = runInNewContext('gc');
  for (let turn = 0; turn < 3; turn += 1) {
    await setImmediate();
    clearMemory();
  }
  caller.abort(new Error('enough'));
  await ends;
});

test('a request that is too large is never sent', async () => {
  const { origin, transport, asked } = await serve((_, response) => response.end());
  const digest = 'a'.repeat(64);
  const body = Buffer.alloc(33 * MIB);
  const upload = (path: string) => transport(`${origin}/p${path}`, { method: 'PUT', body });
  await expect(upload('/x')).rejects.toThrow('remote-request-too-large');
  expect(asked).toEqual([]);
  expect((await upload(`/v1/transfers/t_1/blocks/${digest}`)).status).toBe(200);
});
