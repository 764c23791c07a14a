import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream as NodeReadableStream } from 'node:stream/web';
import { setTimeout } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import {
  BodyAccumulator,
  BodyTooLarge,
  collectResponseBody,
  webBody,
  writeJson,
} from './http-bodies.ts';

const CHUNK = 16_384;

test('a source that breaks midway never passes for a whole body', async () => {
  const address = await serve(async (request, response) => {
    const source = Readable.from(
      chunks(10, index => {
        if (index === 5 && request.url === '/broken') source.destroy();
      }),
    );
    const body = webBody(source) as NodeReadableStream;
    await pipeline(Readable.fromWeb(body), response).catch(() => {});
  });
  const whole = await fetch(`${address}/whole`);
  expect((await whole.arrayBuffer()).byteLength).toBe(10 * CHUNK);
  const broken = await fetch(`${address}/broken`);
  await expect(broken.arrayBuffer()).rejects.toThrow();
});

test('a source waits for a slow reader, and is closed when the reader leaves', async () => {
  let produced = 0;
  const source = Readable.from(
    chunks(10_000, index => {
      produced = index;
    }),
  );
  const reader = webBody(source).getReader();
  for (let taken = 1; taken <= 3; taken += 1) {
    await reader.read();
    await setTimeout(20);
    expect(produced * CHUNK).toBeLessThan(1_000_000);
  }
  await reader.cancel();
  expect(source.destroyed).toBe(true);
});

test.each([
  ['early', (source: Readable) => source.destroy(), 'stream-closed-early'],
  ['with a failure', (source: Readable) => source.destroy(new Error('disk gone')), 'disk gone'],
])('a source that closes %s fails its reader', async (_, close, message) => {
  const source = new Readable({ read() {} });
  const reading = webBody(source).getReader().read();
  close(source);
  await expect(reading).rejects.toThrow(message);
});

test('a collector counts bytes and takes exactly its limit', () => {
  const body = new BodyAccumulator(8);
  const chunk = Buffer.from('ab');
  body.push('три');
  body.push(chunk);
  chunk.fill(0);
  expect(() => body.push('c')).toThrow(BodyTooLarge);
  expect(body.finish().toString()).toBe('триab');
});

test('a response is read up to the limit, and cancelled beyond it', async () => {
  expect(await collectResponseBody(new Response(null), 0)).toHaveLength(0);
  expect(String(await collectResponseBody(new Response('12345'), 5))).toBe('12345');
  let cancelled: unknown;
  const endless = (cancel: (reason: unknown) => void) =>
    new Response(new ReadableStream({ pull: to => to.enqueue(new Uint8Array(4)), cancel }));
  const tooLong = endless(reason => {
    cancelled = reason;
  });
  await expect(collectResponseBody(tooLong, 5)).rejects.toThrow(BodyTooLarge);
  expect(cancelled).toBeInstanceOf(BodyTooLarge);
  const stuck = endless(() => {
    throw new Error('stuck');
  });
  await expect(collectResponseBody(stuck, 5)).rejects.toMatchObject({
    message: 'response body read and cancellation failed',
    errors: [new BodyTooLarge(), new Error('stuck')],
    cause: new Error('stuck'),
  });
});

test('a JSON answer is as long as its bytes', async () => {
  const value = { name: 'Отчёт' };
  const address = await serve((_, response) => writeJson(response, 201, value, undefined, true));
  const answer = await fetch(address);
  expect([answer.status, Object.fromEntries(answer.headers)]).toEqual([
    201,
    expect.objectContaining({
      'content-type': 'application/json',
      'cache-control': 'no-store',
      'content-length': '21',
    }),
  ]);
  expect(await answer.json()).toEqual(value);
});

function* chunks(count: number, onChunk: (index: number) => void) {
  for (let index = 0; index < count; index += 1) {
    onChunk(index);
    yield Buffer.alloc(CHUNK);
  }
}

async function serve(listener: RequestListener): Promise<string> {
  const server = createServer(listener).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
