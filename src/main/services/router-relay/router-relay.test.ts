import { once } from 'node:events';
import { Agent, get, type IncomingMessage, type ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import type { RelayUsage } from '../../../domain/chats/chat-records.ts';
import { redactSecrets } from '../log/secrets.ts';
import { relayTo, serve } from './fixtures/relay.ts';

const COMPLETION = { method: 'POST', body: '{}', headers: { 'x-session-id': 'session' } };
const DELAYS = [1, 2, 3, 4, 5];

test('streams an answer of the router and tells what it took', async () => {
  await using router = await startStandInRouter({
    script: [[{ say: 'Один два' }, { usage: { inputTokens: 7, outputTokens: 3, cost: 0.5 } }]],
  });
  const { key } = router.issueKey();
  const charges: RelayUsage[] = [];
  const { ask } = await relayTo(router.url, {
    target: () => ({ origin: router.url, key }),
    onUsage: usage => charges.push(usage),
  });
  const body = JSON.stringify({ model: 'openai/stand-in-large', stream: true, messages: [] });
  const answer = await ask('/v1/chat/completions', { ...COMPLETION, body });
  expect(answer.headers.get('content-type')).toBe('text/event-stream');
  expect(await answer.text()).toMatch(/Один.*два.*\[DONE\]/s);
  expect(charges).toEqual([
    {
      sessionId: 'session',
      generationId: expect.stringMatching(/^gen-/),
      cost: 0.5,
      promptTokens: 7,
      completionTokens: 3,
      at: expect.closeTo(Date.now(), -4),
    },
  ]);
});

test('nobody is asked for somebody who is not signed in', async () => {
  const { ask } = await relayTo('', { target: () => null });
  const answer = await ask('/v1/models');
  expect([answer.status, (await answer.json()).error.message]).toEqual([401, 'Not signed in']);
});

test('waits for a router that is away, then gives up', async () => {
  let requests = 0;
  const statuses = [503, 504, 200, 502, 503, 503, 503, 503, 503];
  const router = await serve(async (request, response) => {
    const body = (await request.toArray()).join('');
    response.writeHead(statuses[requests++] ?? 500).end(body);
  });
  const retries: unknown[] = [];
  const { ask } = await relayTo(router, {
    retryDelaysMs: DELAYS,
    onRetry: (session, retry) => {
      retries.push(retry && `${session} ${retry.attempt}/${retry.of}`);
      throw new Error('not to be minded');
    },
  });
  const answer = await ask('/v1/messages', { ...COMPLETION, body: 'whole' });
  expect([answer.status, await answer.text()]).toEqual([200, 'whole']);
  expect(retries.splice(0)).toEqual(['session 1/5', 'session 2/5', null]);

  const refused = await ask('/v1/messages', COMPLETION);
  const { error } = await refused.json();
  expect(refused.status).toBe(424);
  expect(error).toEqual({
    code: 424,
    message: 'router-connection-unavailable',
    type: 'tarn_error',
  });
  expect(requests).toBe(9);
  const each = DELAYS.map((_, index) => `session ${index + 1}/5`);
  await expect.poll(() => retries).toEqual([...each, null]);
});

test('an answer that breaks off is no whole answer, and is not asked for again', async () => {
  let requests = 0;
  const router = await serve((_, response) => {
    requests += 1;
    response.write('half', () => response.destroy());
  });
  const log: string[] = [];
  const { ask } = await relayTo(router, { retryDelaysMs: DELAYS, log: line => log.push(line) });
  const answer = await ask('/v1/messages', COMPLETION);
  await expect(answer.text()).rejects.toThrow();
  expect(requests).toBe(1);
  expect(log).toEqual([expect.stringMatching(/^relay upstream error: /)]);
});

test.each([
  ['is silent', () => {}, 200, 'upstream timeout'],
  ['wants another protocol', changeProtocol, PATIENCE_MS, 'no answer'],
])('a router that %s is given up', async (_, answer, timeoutMs, reason) => {
  const router = await serve((_, response) => answer(response));
  const log: string[] = [];
  const options = { retryDelaysMs: [], timeoutMs, log: (line: string) => log.push(line) };
  const { ask } = await relayTo(router, options);
  expect((await ask('/v1/models')).status).toBe(424);
  expect(log).toEqual([`relay upstream error: ${reason}`]);
});

function changeProtocol(response: ServerResponse): void {
  response.writeHead(101, { connection: 'upgrade', upgrade: 'telepathy' }).end();
}

test('a refusal does not harm the next request on its connection', async () => {
  const ports = new Set<unknown>();
  const router = await serve(async (request, response) => {
    if (request.url === '/v1/models') response.writeHead(503).end();
    else setTimeout(() => response.end('late'), 1200);
  });
  const { relay, key } = await relayTo(router, { retryDelaysMs: [] });
  const agent = new Agent({ keepAlive: true, maxSockets: 1 });
  const ask = async (path: string) => {
    const headers = { authorization: `Bearer ${key}` };
    const request = get({ agent, port: relay.port, path, headers });
    const [answer]: IncomingMessage[] = await once(request, 'response');
    ports.add(request.socket?.localPort);
    return answer && text(answer);
  };
  expect(await ask('/v1/models')).toContain('router-connection-unavailable');
  expect(await ask('/v1/generation')).toBe('late');
  expect(ports.size).toBe(1);
  agent.destroy();
});

test('an engine that stops listening is charged for the whole answer, in its own turn', async () => {
  const answers: ServerResponse[] = [];
  const router = await serve((_, response) => {
    answers.push(response);
    // More than the engine reads before it stops.
    response.write(`data: {"id":"a"}\n${': filler\n'.repeat(1_000_000)}`);
  });
  const told: unknown[] = [];
  const { ask } = await relayTo(router, {
    onUsage: usage => told.push(usage),
    onDrain: (session, draining) => told.push([session, draining]),
  });
  const engine = new AbortController();
  const before = Date.now();
  const answer = await ask('/v1/responses', { ...COMPLETION, signal: engine.signal });
  const asked = Date.now();
  await pause(20);
  engine.abort();
  await expect(answer.text()).rejects.toThrow();
  await expect.poll(() => told).toEqual([['session', true]]);
  answers[0]?.end('data: {"usage":{"cost":1,"input_tokens":2,"output_tokens":3}}\n');
  await expect.poll(() => told).toHaveLength(3);
  expect(told[2]).toEqual(['session', false]);
  const charge = told[1] as RelayUsage;
  expect(charge).toMatchObject({ generationId: 'a', cost: 1, promptTokens: 2 });
  expect(charge.at).toBeGreaterThanOrEqual(before);
  expect(charge.at).toBeLessThanOrEqual(asked);
});

test('a revoked token is refused, and everything that runs with it is cut', async () => {
  const open = new Set<ServerResponse>();
  const router = await serve((request, response) => {
    open.add(response);
    response.on('close', () => open.delete(response));
    if (request.url === '/v1/responses') response.writeHead(503).end();
    else response.write('data: {}\n');
  });
  let waiting = false;
  const { relay, token, key, ask } = await relayTo(router, {
    retryDelaysMs: [60_000],
    onUsage: () => {},
    onRetry: (_, retry) => {
      waiting = retry !== null;
    },
  });
  expect(redactSecrets(`sent ${token}`)).toBe('sent ***');
  const streaming = await ask('/v1/messages', COMPLETION);
  const engine = new AbortController();
  await ask('/v1/chat/completions', { ...COMPLETION, signal: engine.signal });
  engine.abort();
  const retried = ask('/v1/responses', COMPLETION);
  await expect.poll(() => [waiting, open.size]).toEqual([true, 2]);
  const other = relay.issue();

  relay.revoke(token);
  await expect(retried).rejects.toThrow();
  await expect(streaming.text()).rejects.toThrow();
  await expect.poll(() => [waiting, open.size]).toEqual([false, 0]);
  expect((await ask('/v1/models')).status).toBe(401);
  const authorization = `Bearer ${key.replace(token, other)}`;
  expect((await ask('/v1/models', { headers: { authorization } })).status).toBe(200);
});

test('bodies wait for room in the order in which they came', async () => {
  const received: string[] = [];
  const router = await serve(async (request, response) => {
    received.push((await request.toArray()).join(''));
    response.end();
  });
  const log: string[] = [];
  const options = { bodyBudgetBytes: 10, trace: true, log: (line: string) => log.push(line) };
  const { ask } = await relayTo(router, options);
  const arrived = (count: number) =>
    expect.poll(() => log.filter(line => line.includes('request received'))).toHaveLength(count);
  const uploads: ReadableStreamDefaultController<string>[] = [];
  const upload = (signal: AbortSignal | null = null) => {
    const body = new ReadableStream<string>({ start: control => void uploads.push(control) });
    const init = { ...COMPLETION, body: body.pipeThrough(new TextEncoderStream()), signal };
    return ask('/v1/messages', { ...init, duplex: 'half' } as RequestInit);
  };
  const engine = new AbortController();
  const abandoned = upload(engine.signal);
  uploads[0]?.enqueue('1');
  await arrived(1);
  const first = upload();
  uploads[1]?.enqueue('2');
  await arrived(2);
  const second = ask('/v1/messages', { ...COMPLETION, body: '3' });
  await arrived(3);
  expect(received).toEqual([]);

  engine.abort();
  await expect(abandoned).rejects.toThrow();
  uploads[1]?.close();
  await Promise.all([first, second]);
  expect(received).toEqual(['2', '3']);
});

test('a slow engine holds the router back', async () => {
  const piece = `data: ${'x'.repeat(65_528)}\n\n`;
  let sent = 0;
  const router = await serve(async (_, response) => {
    while (!response.destroyed) {
      sent += piece.length;
      if (!response.write(piece)) await once(response, 'drain').catch(() => {});
    }
  });
  const { relay, token, ask } = await relayTo(router, { onUsage: () => {} });
  const answer = await ask('/v1/messages', COMPLETION);
  // Buffers of the system fill up first.
  const standsStill = async () => {
    const before = sent;
    await pause(200);
    return sent === before;
  };
  await expect.poll(standsStill).toBe(true);
  relay.revoke(token);
  // Held to the end: the runtime hangs up on an answer that nobody holds.
  await expect(answer.text()).rejects.toThrow();
});

test('nothing is left after the relay has closed', async () => {
  let open = 0;
  const router = await serve((_, response) => {
    open += 1;
    response.on('close', () => {
      open -= 1;
    });
    response.write('data: {}\n');
  });
  const { relay, ask } = await relayTo(router, { onUsage: () => {} });
  const answer = await ask('/v1/messages', COMPLETION);
  await Promise.all([relay.close(), relay.close()]);
  await expect(answer.text()).rejects.toThrow();
  await expect.poll(() => open).toBe(0);
  await expect(ask('/v1/models')).rejects.toThrow();
  expect(() => relay.issue()).toThrow('relay-closed');
});
