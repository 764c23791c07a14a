import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as pause } from 'node:timers/promises';
import { startRouterRelay } from '../../src/main/services/router-relay/router-relay.ts';
import { SANDBOX_KEY_PREFIX } from '../../src/shared/build-settings.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const HOST = '127.0.0.1';
const PIECES_A_SECOND = 2000;
const PIECE = `data: ${JSON.stringify({ id: 'gen', choices: [{ delta: { content: 'word ' } }] })}\n\n`;

/** What the user waits for after every message. */
export const relayedFirstToken: Benchmark = {
  name: 'first piece of a completion through the relay',
  reference: 'the same straight from the router',
  // The model goes on speaking: an answer held back until its end would show.
  measure: () => compare({ runs: 200, pieces: 50, time: timeOfFirstPiece }),
};

export const relayedStream: Benchmark = {
  name: 'completion of 2,000 pieces a second through the relay',
  reference: 'the same straight from the router',
  measure: () => compare({ runs: 5, pieces: PIECES_A_SECOND, time: timeOfWhole }),
};

type Ask = () => Promise<Response>;

interface Comparison {
  readonly runs: number;
  readonly pieces: number;
  readonly time: (ask: Ask) => Promise<number>;
}

async function compare({ runs, pieces, time }: Comparison): Promise<readonly Sample[]> {
  const router = createServer((request, response) => {
    request.resume().once('end', () => void stream(response, pieces));
  });
  router.listen(0, HOST);
  await once(router, 'listening');
  const origin = `http://${HOST}:${(router.address() as AddressInfo).port}`;
  const target = () => ({ origin, key: 'key' });
  const relay = await startRouterRelay({ host: HOST, target, onUsage: () => {} });
  const key = `${SANDBOX_KEY_PREFIX}${relay.issue()}`;
  const samples: Sample[] = [];
  for (let run = 0; run < runs; run += 1) {
    const ours = await time(() => complete(`http://${HOST}:${relay.port}`, key));
    samples.push({ ours, reference: await time(() => complete(origin, key)) });
  }
  await relay.close();
  router.close();
  router.closeAllConnections();
  return samples;
}

async function timeOfFirstPiece(ask: Ask): Promise<number> {
  const begin = performance.now();
  const { body } = await ask();
  let first: number | undefined;
  for await (const _ of body ?? []) first ??= performance.now();
  return (first ?? Number.NaN) - begin;
}

function timeOfWhole(ask: Ask): Promise<number> {
  return timeOf(async () => (await ask()).text());
}

function complete(address: string, key: string): Promise<Response> {
  return fetch(`${address}/v1/chat/completions`, {
    method: 'POST',
    headers: { authorization: `Bearer ${key}` },
    body: JSON.stringify({
      stream: true,
      messages: [{ role: 'user', content: 'x'.repeat(50_000) }],
    }),
  });
}

/** Each piece is written by itself; a late timer is made up for. */
async function stream(response: ServerResponse, pieces: number): Promise<void> {
  const begin = performance.now();
  for (let sent = 0; ; await pause(1)) {
    const due = 1 + ((performance.now() - begin) / 1000) * PIECES_A_SECOND;
    for (; sent < Math.min(due, pieces); sent += 1) response.write(PIECE);
    if (sent === pieces) break;
  }
  response.end('data: {"id":"gen","usage":{"prompt_tokens":1}}\n\ndata: [DONE]\n\n');
}
