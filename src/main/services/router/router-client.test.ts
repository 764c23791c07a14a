import { once } from 'node:events';
import { createServer, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { RouterClient } from './router-client.ts';

const KEY = `tv_${'k'.repeat(30)}`;
const LIMITS = { idleMs: PATIENCE_MS, totalMs: PATIENCE_MS };

test('asks the router everything that a signed-in user needs', async () => {
  const asked: string[] = [];
  await using router = await startStandInRouter({
    script: [[{ say: 'Заголовок' }], [{ think: 'Hm.' }, { say: 'Один два три' }]],
    onRequest: ({ method, path, headers }) => {
      asked.push(`${method} ${path} ${headers['user-agent']} ${headers['x-tarn-client']}`);
    },
  });
  const { key, keyId } = router.issueKey();
  const client = new RouterClient({ baseUrl: `${router.url}//`, client: () => 'tarn-verdal/1' });

  const chatModels = await client.models(key);
  expect(chatModels.length).toBeGreaterThan(0);
  expect(chatModels.some(model => model.kind === 'transcription')).toBe(false);
  const models = await client.models(key, { includeTranscription: true });
  expect(models.length).toBeGreaterThan(chatModels.length);
  expect(asked[0]).toBe('GET /v1/models TarnVerdal tarn-verdal/1');

  const model = chatModels[0]?.id ?? '';
  expect(await client.complete(key, model, 'Be short', 'Hello')).toBe('Заголовок');
  const told: string[] = [];
  const onText = (text: string) => told.push(text);
  const text = await client.completeStreamed(key, model, '', 'Count', 99, LIMITS, 'low', onText);
  expect(text).toBe('Один два три');
  expect(told.at(-1)).toBe(text);

  const credits = await client.credits(key);
  expect(credits.balance).toBeLessThan(500);
  expect(credits.freeQuota?.limit).toBeGreaterThan(0);
  expect(await client.key(key)).toMatchObject({ id: keyId, disabled: false });
  await client.revokeKey(key);
  await expect(client.key(key)).rejects.toMatchObject({ kind: 'unauthenticated', status: 401 });
});

const PAST = 'Sat, 01 Jan 2000 00:00:00 GMT';

test.each([
  [{ status: 401 }, 'unauthenticated', 0],
  [{ status: 429, 'retry-after': '7' }, 'rate-limited', 7],
  [{ status: 429, 'retry-after': '0' }, 'rate-limited', 0],
  [{ status: 429, 'retry-after': PAST }, 'rate-limited', 0],
  [{ status: 429, 'retry-after': 'soon' }, 'rate-limited', 60],
  [{ status: 429, 'retry-after': '9'.repeat(20) }, 'rate-limited', 60],
  [{ status: 503 }, 'offline', 1],
  [{ status: 500, 'retry-after': '9' }, 'http', 0],
])('%j means %s', async ({ status, ...headers }, kind, retryAfterSec) => {
  const client = await clientOf((_, response) => response.writeHead(status, headers).end('<html>'));
  const failure = { kind, status, retryAfterSec, message: `HTTP ${status}` };
  await expect(client.credits(KEY)).rejects.toMatchObject(failure);
  await expect(streamed(client)).rejects.toMatchObject(failure);
});

test('waits for the date that the router names', async () => {
  const date = new Date(Date.now() + 90_000).toUTCString();
  const client = await clientOf((_, response) => {
    response.writeHead(429, { 'retry-after': date }).end();
  });
  const failure = await client.credits(KEY).catch(error => error);
  expect(failure.retryAfterSec).toBeGreaterThan(85);
  expect(failure.retryAfterSec).toBeLessThanOrEqual(90);
});

test.each([
  ['{"data":', 'malformed JSON'],
  ['[]', 'without a JSON object'],
  ['', 'without a balance'],
  ['{"data":{"balance":"1e3"}}', 'without a balance'],
  ['{"data":{"balance":1,"held":"x"}}', 'invalid held amount'],
  ['{"data":{"balance":1,"available":"abc"}}', 'invalid available amount'],
])('takes %s for no credits', async (body, message) => {
  const client = await clientOf((_, response) => response.end(body));
  const failure = { kind: 'invalid', message: expect.stringContaining(message) };
  await expect(client.credits(KEY)).rejects.toMatchObject(failure);
});

test('tells apart a cut answer, a slow one, and no router at all', async () => {
  const cut = await clientOf((_, response) => {
    response.writeHead(200, { 'content-length': 1000 });
    response.write('{"data":', () => response.destroy());
  });
  await expect(cut.credits(KEY)).rejects.toMatchObject({ kind: 'offline' });
  const slow = await clientOf((_, response) => void response.write('{'));
  await expect(slow.request('GET', '/', KEY, undefined, 50)).rejects.toMatchObject({
    kind: 'offline',
    message: expect.stringContaining('timeout'),
  });
  const away = new RouterClient({ baseUrl: 'http://127.0.0.1:2' });
  await expect(away.credits(KEY)).rejects.toMatchObject({ kind: 'offline', status: 0 });
});

test('sends a recording and gives what was said, unless it is broken off', async () => {
  await using router = await startStandInRouter();
  const client = new RouterClient({ baseUrl: router.url });
  const { key } = router.issueKey();
  const form = new FormData();
  form.set('model', 'openai/stand-in-transcription');
  form.set('file', new Blob([new Uint8Array(64_000)]), 'Звонок.wav');
  const said = await client.audioTranscription(key, form, PATIENCE_MS);
  expect(said).toMatchObject({ duration: 2, text: expect.stringContaining('hear me') });

  const stuck = await clientOf((_, response) => void response.write('{'));
  const late = { kind: 'offline', message: expect.stringContaining('timeout') };
  await expect(stuck.audioTranscription(key, form, 100)).rejects.toMatchObject(late);
  const odd = await clientOf((_, response) => {
    response.writeHead(101, { connection: 'upgrade', upgrade: 'telepathy' }).end();
  });
  const away = { kind: 'offline', message: 'no answer' };
  await expect(odd.audioTranscription(key, form, PATIENCE_MS)).rejects.toMatchObject(away);
  const caller = new AbortController();
  const broken = stuck.audioTranscription(key, form, PATIENCE_MS, caller.signal);
  setTimeout(() => caller.abort(new Error('the user left')), 100);
  await expect(broken).rejects.toThrow('the user left');
});

test("an abort ends the call with the caller's reason, whatever the router says", async () => {
  const caller = new AbortController();
  const { signal } = caller;
  let requests = 0;
  const client = await clientOf((_, response) => {
    requests += 1;
    response.writeHead(401).write('{');
    setTimeout(() => caller.abort(new Error('the user left')), 20);
  });
  const ask = () => client.requestBody('POST', '/', KEY, { body: '{}', signal });
  await expect(ask()).rejects.toThrow('the user left');
  await expect(ask()).rejects.toThrow('the user left');
  expect(requests).toBe(1);
  const plain = client.requestBody('GET', '/', KEY, { signal: AbortSignal.abort('no error') });
  await expect(plain).rejects.toThrow('cancelled');
});

test('a redirect takes neither the key nor a word of the user elsewhere', async () => {
  let reached = 0;
  const elsewhere = await serve((_, response) => {
    reached += 1;
    response.writeHead(401).end();
  });
  const client = await clientOf((_, response) => {
    response.writeHead(307, { location: elsewhere }).end();
  });
  const offline = { kind: 'offline' };
  await expect(client.credits(KEY)).rejects.toMatchObject(offline);
  await expect(client.deviceExchange('code', 'verifier')).rejects.toMatchObject(offline);
  await expect(client.complete(KEY, 'm', '', 'private')).rejects.toMatchObject(offline);
  await expect(streamed(client)).rejects.toMatchObject(offline);
  const form = new FormData();
  await expect(client.audioTranscription(KEY, form, PATIENCE_MS)).rejects.toMatchObject(offline);
  expect(reached).toBe(0);
});

test('no failure repeats the key', async () => {
  const client = await clientOf((request, response) => {
    const message = `Unknown key ${request.headers.authorization}`;
    response.writeHead(401).end(JSON.stringify({ error: { message } }));
  });
  const messageFor = (key: string) => client.credits(key).catch(error => String(error));
  expect(await messageFor(KEY)).toContain('Unknown key Bearer tv_***');
  expect(await messageFor(`${KEY}\nsecret`)).not.toMatch(/kkk|secret/);
});

test('joins streamed text across characters and lines that are cut anywhere', async () => {
  const events = [
    ': keep-alive',
    'event: message',
    'data: not JSON',
    'data: {"choices":[{"delta":{"reasoning":"Hm."}}]}',
    'data: {"choices":[{"delta":{"content":"Жар-"}}]}\r',
    'data:{"choices":[{"delta":{"content":"птица 🐦"}}]}',
    'data: [DONE]',
  ];
  const bytes = Buffer.from(events.join('\n'));
  const client = await clientOf(async (_, response) => {
    for (let at = 0; at < bytes.length; at += 7) {
      response.write(bytes.subarray(at, at + 7));
      await pause(1);
    }
    response.end();
  });
  const told: string[] = [];
  expect(await streamed(client, LIMITS, text => told.push(text))).toBe('Жар-птица 🐦');
  expect(told).toEqual(['Жар-', 'Жар-птица 🐦']);
});

const BEGUN = 'data: {"choices":[{"delta":{"content":"Half"}}]}\n';
const SILENT = 'no data for 0 s';
const ENDED_EARLY = 'ended before the answer was complete';

test.each([
  ['an end too early', (response: ServerResponse) => response.end(), 'offline', ENDED_EARLY],
  ['a cut line', (response: ServerResponse) => response.destroy(), 'offline', ''],
  ['silence', () => {}, 'offline', SILENT],
  [
    'an error',
    (response: ServerResponse) => response.write('data: {"error":{"message":"Overloaded"}}\n'),
    'http',
    'Overloaded',
  ],
])('text followed by %s is no answer', async (_, follow, kind, message) => {
  const client = await clientOf(
    (_, response) => void response.write(BEGUN, () => follow(response)),
  );
  const limits = { ...LIMITS, ...(message === SILENT && { idleMs: 200 }) };
  const failure = { kind, message: expect.stringContaining(message) };
  await expect(streamed(client, limits)).rejects.toMatchObject(failure);
});

test('text followed by a torrent of nothing is no answer', async () => {
  const client = await clientOf(
    (_, response) => void response.write(BEGUN, () => keepAlive(response)),
  );
  const limits = { ...LIMITS, totalMs: 1000 };
  const failure = { kind: 'offline', message: expect.stringContaining('timeout') };
  await expect(streamed(client, limits)).rejects.toMatchObject(failure);
});

function keepAlive(response: ServerResponse): void {
  const timer = setInterval(() => response.write(': keep-alive\n'), 50);
  response.on('close', () => clearInterval(timer));
}

function streamed(client: RouterClient, limits = LIMITS, onText?: (text: string) => void) {
  return client.completeStreamed(KEY, 'm', 'system', 'user', 99, limits, null, onText);
}

async function clientOf(answer: RequestListener): Promise<RouterClient> {
  return new RouterClient({ baseUrl: await serve(answer) });
}

/** A router that answers in ways that the stand-in never would. */
async function serve(answer: RequestListener): Promise<string> {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => {
    server.close();
    server.closeAllConnections();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
