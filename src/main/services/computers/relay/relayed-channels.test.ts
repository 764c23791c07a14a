import { hash } from 'node:crypto';
import { expect, test } from 'vitest';
import type { FrameFault } from '../../../../../stand-ins/router/computers/relay-faults.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestDevice } from '../../../../../test/support/computers/test-device.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { newSeed } from '../channel/key-agreement.ts';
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

const PATIENCE = { timeout: PATIENCE_MS };

const sha256 = (text: string) => hash('sha256', text);

test('16 MiB arrive as they were sent, and the relay can read none of it', async () => {
  await using pair = await connected();
  const record = pair.router.relay.record();
  const text = 'secret words '.repeat(1_290_000);
  pair.accepted.handlers.request = async (_, parameters) => sha256(String(parameters));
  expect(await pair.channel.request('check', text, PATIENCE_MS)).toBe(sha256(text));
  const seen = Buffer.concat(record.map(({ data }) => Buffer.from(data, 'base64url')));
  expect(seen.length).toBeGreaterThan(text.length);
  expect(seen.includes('secret')).toBe(false);
});

test.each<[string, FrameFault, string]>([
  ['was damaged', { kind: 'flip' }, 'decrypt'],
  ['came twice', { kind: 'duplicate' }, 'decrypt'],
  ['got lost', { kind: 'drop' }, 'decrypt'],
  ['was overtaken', { kind: 'swap' }, 'decrypt'],
  ['seems to come from another device', { kind: 'forge', as: 'a'.repeat(26) }, 'decrypt'],
  ['ended the link', { kind: 'cut', when: 'before' }, 'offline'],
])('a channel ends when a frame %s', async (_, fault, reason) => {
  await using pair = await connected();
  const ended = Promise.withResolvers<string>();
  pair.accepted.handlers.closed = ended.resolve;
  pair.router.relay.cause({ ...fault, nth: 2, to: pair.host.id });
  const requests = [1, 2, 3].map(() => pair.channel.request('chats.list'));
  const outcomes = Promise.allSettled(requests);
  expect(await ended.promise).toBe(reason);
  expect((await outcomes).at(-1)).toMatchObject({
    reason: { code: 'remote-control-channel-closed' },
  });
});

test('a computer that lost its link is there again by itself, and the others are told', async () => {
  await using pair = await connected();
  pair.host.relay.setPresence('busy');
  await expect.poll(() => pair.controller.presences.get(pair.host.id)).toBe('busy');
  pair.router.relay.disconnect(pair.host.id);
  await expect.poll(() => pair.controller.presences.get(pair.host.id)).toBe('offline');
  await expect.poll(() => pair.controller.presences.get(pair.host.id), PATIENCE).toBe('busy');
  expect(pair.host.links).toEqual(['ready', 'lost', 'lost', 'ready']);
  await pair.controller.open(pair.host.id);
});

test('whoever has the key of no listed device gets no answer', async () => {
  await using pair = await connected();
  const record = pair.router.relay.record();
  const refused = await pair.controller.begin(pair.host.id, newSeed());
  const { id } = await pair.controller.open(pair.host.id);
  const answered = record.filter(({ from }) => from === pair.host.id).map(each => each.channel);
  expect(new Set(answered)).toEqual(new Set([id]));
  expect(refused.closed).toBe(false);
});

test('a device whose sign-in ends is sent away for good', async () => {
  await using pair = await connected();
  pair.router.revokeKeys();
  await expect.poll(() => pair.host.links.at(-1)).toBe('revoked');
  expect(pair.host.relay.connected).toBe(false);
});
