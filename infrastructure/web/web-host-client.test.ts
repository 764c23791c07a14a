import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type WebSocket as HostSocket, WebSocketServer } from 'ws';
import { decodePortJson, encodePortJson } from '../../src/shared/web-host/port-json.ts';
import type { HostFrame, HostRequest } from '../../src/shared/web-host/web-host-protocol.ts';
import { PATIENCE_MS } from '../../test/support/patience.ts';
import { HostWakingError } from './socket-ticket.ts';
import { createWebHostClient, type WebHostOptions } from './web-host-client.ts';

const HELLO: HostFrame = {
  type: 'hello',
  session: 'token-1',
  version: '0.1.80',
  features: ['visibility'],
};

type Frame = Readonly<Record<string, unknown>>;

/** A host whose answers the test writes itself. */
async function startHost() {
  const http = createServer((request, response) => {
    uploads.push(`${request.url} ${request.headers['x-tarn-session']}`);
    request.resume();
    const file = { id: '1', name: 'a.txt', kind: 'file', size: 1 };
    response.end(JSON.stringify(request.url?.includes('odd') ? { odd: true } : [file]));
  });
  const uploads: string[] = [];
  const server = new WebSocketServer({ server: http });
  const sockets: HostSocket[] = [];
  const frames: Frame[] = [];
  server.on('connection', socket => {
    sockets.push(socket);
    socket.on('message', data => frames.push(decodePortJson(String(data)) as Frame));
  });
  http.listen(0, '127.0.0.1');
  await once(http, 'listening');
  onTestFinished(() => {
    for (const socket of server.clients) socket.terminate();
    server.close();
    http.close();
  });
  const { port } = http.address() as AddressInfo;
  return {
    url: `ws://127.0.0.1:${port}`,
    uploads,
    sockets,
    frames,
    calls: () => frames.filter(({ type }) => type === 'call'),
    send: (frame: HostFrame) => sockets.at(-1)?.send(encodePortJson(frame)),
    async connected(count = 1) {
      await vi.waitFor(() => expect(sockets).toHaveLength(count));
    },
  };
}

function connect(url: string, options: Partial<WebHostOptions> = {}) {
  const requests: HostRequest[] = [];
  const client = createWebHostClient({
    connect: async () => url,
    onRequest: request => requests.push(request),
    retryMs: () => 0,
    handshakeTimeoutMs: PATIENCE_MS,
    ...options,
  });
  onTestFinished(() => client.close());
  return { client, requests };
}

test('a drop fails what was under way, and what waited goes out after the next hello', async () => {
  const host = await startHost();
  const { client } = connect(host.url);
  const resumed = vi.fn();
  client.onResumed(resumed);
  await host.connected();
  host.send(HELLO);
  const underWay = Promise.allSettled([client.catalog.list(), client.usage.summary('day')]);
  await vi.waitFor(() => expect(host.calls()).toHaveLength(2));
  host.sockets[0]?.terminate();
  expect(await underWay).toMatchObject([
    { reason: { code: 'host-call-outcome-unknown' } },
    { reason: { code: 'host-call-outcome-unknown' } },
  ]);

  const waiting = [client.git.push('a'), client.git.pull('b'), client.git.branches('c')];
  await host.connected(2);
  expect(host.calls()).toHaveLength(2);
  host.send(HELLO);
  await vi.waitFor(() => expect(host.calls()).toHaveLength(5));
  expect(host.calls().map(({ id, method }) => `${id} ${method}`)).toEqual([
    '1 catalog.list',
    '2 usage.summary',
    '3 git.push',
    '4 git.pull',
    '5 git.branches',
  ]);
  expect(resumed).toHaveBeenCalledOnce();
  for (const id of [5, 4, 3]) host.send({ type: 'result', id, ok: true, value: id });
  expect(await Promise.all(waiting)).toEqual([3, 4, 5]);
});

test('a host with too many calls gets the refused one again, and fewer at once', async () => {
  const host = await startHost();
  const { client } = connect(host.url);
  await host.connected();
  host.send(HELLO);
  const calls = [client.git.push('a'), client.git.push('b')];
  await vi.waitFor(() => expect(host.calls()).toHaveLength(2));
  host.send({ type: 'result', id: 2, ok: false, error: 'host-too-many-calls' });
  host.send({ type: 'result', id: 1, ok: true, value: 'first' });
  await vi.waitFor(() => expect(host.calls()).toHaveLength(3));
  expect(host.calls()[2]).toMatchObject({ id: 2, args: ['b'] });
  host.send({ type: 'result', id: 2, ok: false, error: 'no remote', errorCode: 'git-no-remote' });
  await expect(calls[1]).rejects.toMatchObject({ code: 'git-no-remote', message: 'no remote' });
  await expect(calls[0]).resolves.toBe('first');
});

test('an older host is never asked to start a chat in one step', async () => {
  const host = await startHost();
  const { client } = connect(host.url);
  await host.connected();
  host.send({ ...HELLO, version: '0.1.74' });
  await expect(client.agent.startChat({})).rejects.toMatchObject({
    code: 'host-chat-start-upgrade-required',
  });
});

test('what is no frame ends the connection', async () => {
  const host = await startHost();
  connect(host.url);
  await host.connected();
  host.sockets[0]?.send('no JSON');
  await host.connected(2);
});

test('a silent host is left, and tried again', async () => {
  const host = await startHost();
  connect(host.url, { handshakeTimeoutMs: 50 });
  await vi.waitFor(() => expect(host.sockets.length).toBeGreaterThan(1));
});

test('a waking host says when it is asked again', async () => {
  const attempts: number[] = [];
  const answers = [new HostWakingError(1), new Error('host-ticket-refused: 500'), null];
  const host = await startHost();
  connect(host.url, {
    async connect() {
      const error = answers.shift();
      if (error) throw error;
      return host.url;
    },
    retryMs(attempt) {
      attempts.push(attempt);
      return 0;
    },
  });
  await host.connected();
  expect(attempts).toEqual([0]);
});

test('files go to the session of the host in which their message is written', async () => {
  const host = await startHost();
  const { client } = connect(host.url);
  const attached = client.sandbox.attachFiles([new File(['a'], 'my file.txt')]);
  await host.connected();
  host.send(HELLO);
  expect(await attached).toMatchObject([{ name: 'a.txt' }]);
  expect(host.uploads).toEqual(['/v1/upload?name=my%20file.txt token-1']);
  await expect(client.sandbox.attachFiles([new File(['a'], 'odd')])).rejects.toMatchObject({
    code: 'host-upload-invalid-answer',
  });
  const base = host.url.replace('ws:', 'http:');
  expect(client.fileUrl('tarn-preview://abc/page.html')).toBe(
    `${base}/v1/files/token-1/preview/abc/page.html`,
  );
  expect(client.fileUrl('https://example.org/')).toBeNull();
});

test('the user is asked, and what they declined meanwhile is told at the next hello', async () => {
  const host = await startHost();
  const { client, requests } = connect(host.url);
  client.declineConsent('old');
  client.setVisible(true);
  await host.connected();
  host.send(HELLO);
  host.send({ type: 'request', request: { kind: 'consent', id: 'new', message: 'Delete?' } });
  await vi.waitFor(() => expect(requests).toHaveLength(1));
  expect(host.frames).toEqual([
    { type: 'visibility', visible: true },
    { type: 'consentDecline', id: 'old' },
  ]);
});
