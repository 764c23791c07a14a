import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestDevice } from '../../../../../test/support/computers/test-device.ts';
import type { SecureChannel } from '../channel/secure-channel.ts';

/** Two devices of one account, and a channel between them. */
async function connected() {
  const router = await startStandInRouter();
  const host = await startTestDevice(router, { hosting: true });
  const controller = await startTestDevice(router);
  const accepted = Promise.withResolvers<SecureChannel>();
  host.onChannel = accepted.resolve;
  const channel = await controller.open(host.id);
  return {
    router,
    host,
    controller,
    channel,
    accepted: await accepted.promise,
    [Symbol.asyncDispose]: () => router[Symbol.asyncDispose](),
  };
}

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex');

test('16 MiB arrive as they were sent, and the relay can read none of it', async () => {
  await using pair = await connected();
  const record = pair.router.relay.record();
  const text = 'secret words '.repeat(1_290_000);
  pair.accepted.handlers.request = async (_, parameters) => sha256(String(parameters));
  expect(await pair.channel.request('check', text)).toBe(sha256(text));
  const seen = Buffer.concat(record.map(({ data }) => Buffer.from(data, 'base64url')));
  expect(seen.length).toBeGreaterThan(text.length);
  expect(seen.includes('secret')).toBe(false);
});

test('three long answers at once and what is told meanwhile keep within the link', async () => {
  await using pair = await connected();
  const file = 'a'.repeat(15 * 1024 * 1024);
  pair.accepted.handlers.request = async () => file;
  const told: unknown[] = [];
  pair.channel.handlers.event = value => told.push(value);
  const answers = [1, 2, 3].map(() => pair.channel.request('file', {}, 60_000));
  expect(await Promise.all(answers)).toEqual(Array(3).fill(file));
  expect(pair.host.links).toEqual(['ready']);
}, 60_000);
