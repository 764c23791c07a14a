import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { CHUNK } from './channel-message.ts';
import { newSeed, xPublic } from './key-agreement.ts';
import { NoiseInitiator, NoiseResponder, type NoiseTransport } from './noise.ts';
import { acceptChannel, newChannelId, openChannel } from './open-channel.ts';
import { SecureChannel } from './secure-channel.ts';

const NOTHING = new Uint8Array();

/** One channel, and its other side in our own hands. */
class Opposite {
  readonly sent: Uint8Array[] = [];
  whenClear = (act: () => void) => act();
  readonly channel = new SecureChannel('channel', 'device', {
    write: frame => this.sent.push(frame),
    whenClear: act => this.whenClear(act),
  });
  readonly #transport: NoiseTransport;
  #read = 0;

  constructor() {
    const seed = newSeed();
    const initiator = new NoiseInitiator(newSeed(), xPublic(seed), NOTHING);
    const responder = new NoiseResponder(seed, NOTHING);
    responder.readMessage1(initiator.writeMessage1());
    const { message, transport } = responder.writeMessage2();
    this.#transport = transport;
    this.channel.start(initiator.readMessage2(message).transport);
  }

  chunk(flag: number, piece: string | Uint8Array): void {
    const chunk = Buffer.concat([Uint8Array.of(flag), Buffer.from(piece)]);
    this.channel.receive(this.#transport.send.encrypt(NOTHING, chunk));
  }

  say(message: object): void {
    this.chunk(1, JSON.stringify(message));
  }

  /** The chunks that came since the last look. */
  chunks(): readonly Buffer[] {
    const frames = this.sent.slice(this.#read);
    this.#read = this.sent.length;
    return frames.map(frame => Buffer.from(this.#transport.receive.decrypt(NOTHING, frame)));
  }

  heard(): readonly unknown[] {
    return this.chunks().map(chunk => JSON.parse(chunk.subarray(1).toString()));
  }
}

function greeted(): Opposite {
  const opposite = new Opposite();
  opposite.say({ t: 'hello', v: 1 });
  opposite.chunks();
  return opposite;
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('both sides request, answer and tell over the same channel', async () => {
  const [hostSeed, controllerSeed] = [newSeed(), newSeed()];
  const ends = { id: newChannelId(), prologue: Buffer.from('both') };
  const toHost: Uint8Array[] = [];
  let answer = (_frame: Uint8Array) => {};
  const opened = openChannel({
    ...ends,
    peer: 'host',
    staticSeed: controllerSeed,
    peerStatic: xPublic(hostSeed),
    outlet: { write: frame => toHost.push(frame), whenClear: act => act() },
  });
  const controller = opened.channel;
  answer = opened.answer;
  const host = acceptChannel({
    ...ends,
    peer: 'controller',
    staticSeed: hostSeed,
    firstFrame: toHost.splice(0)[0] ?? NOTHING,
    accepts: key => xPublic(controllerSeed).equals(key),
    outlet: { write: frame => answer(frame), whenClear: act => act() },
  });
  if (!host) throw new Error('the host refuses its controller');
  await controller.opened;
  const deliver = () => {
    for (const frame of toHost.splice(0)) host.receive(frame);
  };
  deliver();

  const told = vi.fn();
  controller.handlers.event = told;
  controller.handlers.request = () => undefined;
  host.handlers.request = async (method, parameters) => {
    if (method === 'fail') throw new RemoteError('busy');
    if (method === 'break') throw new Error('/home/me/secret');
    return parameters;
  };
  const long = 'ы'.repeat(CHUNK);
  const answers = [
    controller.request('echo', { long }),
    controller.request('fail'),
    controller.request('break'),
  ];
  deliver();
  const codes = (await Promise.allSettled(answers)).map(each =>
    each.status === 'fulfilled' ? each.value : each.reason.code,
  );
  expect(codes).toEqual([{ long }, 'busy', 'internal']);
  host.event({ type: 'message' });
  expect(told).toHaveBeenCalledExactlyOnceWith({ type: 'message' });

  const asked = host.request('dialog');
  await vi.waitFor(() => expect(toHost).toHaveLength(1));
  deliver();
  expect(await asked).toEqual({});
});

test('whoever proves no accepted key gets no answer', () => {
  const seed = newSeed();
  const first: Uint8Array[] = [];
  const opening = {
    id: newChannelId(),
    peer: 'host',
    prologue: NOTHING,
    staticSeed: newSeed(),
    peerStatic: xPublic(seed),
  };
  openChannel({ ...opening, outlet: { write: frame => first.push(frame), whenClear: () => {} } });
  const write = vi.fn();
  const accept = (firstFrame: Uint8Array, isKnown: boolean) =>
    acceptChannel({
      ...opening,
      staticSeed: seed,
      firstFrame,
      accepts: () => isKnown,
      outlet: { write, whenClear: () => {} },
    });
  expect(accept(first[0] ?? NOTHING, false)).toBeUndefined();
  expect(accept(Buffer.alloc(96, 9), true)).toBeUndefined();
  expect(write).not.toHaveBeenCalled();
});

test('a message is cut where a frame is full, without an empty rest', () => {
  const opposite = greeted();
  const overhead = JSON.stringify({ t: 'ev', e: '' }).length;
  opposite.channel.event('a'.repeat(CHUNK - overhead));
  opposite.channel.event('a'.repeat(CHUNK - overhead + 1));
  const sizes = opposite.chunks().map(chunk => [chunk[0], chunk.length - 1]);
  expect(sizes).toEqual([
    [1, CHUNK],
    [0, CHUNK],
    [1, 1],
  ]);
});

const bye = (e: string) => [{ t: 'bye', e }];

test.each<[string, string, readonly unknown[], (opposite: Opposite) => void]>([
  ['a frame that does not open', 'decrypt', bye('decrypt'), o => o.channel.receive(NOTHING)],
  ['a frame without content', 'frame', bye('frame'), o => o.chunk(1, '')],
  ['a frame of no known kind', 'frame', bye('frame'), o => o.chunk(2, '{}')],
  ['no JSON', 'message', bye('message'), o => o.chunk(1, '{')],
  [
    'broken letters',
    'message',
    bye('message'),
    o => o.chunk(1, Buffer.from('{"t":"ev","e":"\xff"}', 'latin1')),
  ],
  ['an unknown field', 'message', bye('message'), o => o.say({ t: 'ev', e: 1, x: 1 })],
  ['a message without end', 'too-large', bye('too-large'), endless],
  ['a farewell', 'peer', [], o => o.say({ t: 'bye', e: 'idle' })],
  ['ten quiet minutes', 'idle', bye('idle'), () => vi.advanceTimersByTime(600_000)],
])('a channel closes after %s', async (_, reason, heard, happen) => {
  const opposite = greeted();
  const closed = vi.fn();
  opposite.channel.handlers.closed = closed;
  const waiting = opposite.channel.request('chats.list', undefined, 3_600_000);
  opposite.chunks();
  happen(opposite);
  await expect(waiting).rejects.toThrow('remote-control-channel-closed');
  expect(closed).toHaveBeenCalledExactlyOnceWith(reason);
  expect(opposite.heard()).toEqual(heard);
  opposite.channel.close('closed');
  expect(opposite.channel.closeReason).toBe(reason);
  await expect(opposite.channel.request('chats.list')).rejects.toThrow('channel-closed');
});

function endless(opposite: Opposite): void {
  const piece = new Uint8Array(CHUNK);
  for (let sent = 0; sent <= 16 * 1024 * 1024; sent += CHUNK) opposite.chunk(0, piece);
}

test.each([
  ['another version', { t: 'hello', v: 2 }, 'version'],
  ['a farewell over the version', { t: 'bye', e: 'version' }, 'version'],
  ['a request before the greeting', { t: 'req', id: 1, m: 'chats.list' }, 'order'],
])('a channel never opens after %s', async (_, message, reason) => {
  const opposite = new Opposite();
  expect(opposite.heard()).toEqual([{ t: 'hello', v: 1 }]);
  opposite.say(message);
  await expect(opposite.channel.opened).rejects.toThrow(`remote-control-channel-${reason}`);
  expect(opposite.heard()).toEqual([]);
});

test('a request that is not answered in time fails, and its late answer is ignored', async () => {
  const opposite = greeted();
  const late = opposite.channel.request('chats.list');
  const failed = expect(late).rejects.toThrow('remote-control-timeout');
  vi.advanceTimersByTime(30_000);
  await failed;
  opposite.say({ t: 'res', id: 1, ok: true, r: {} });
  const next = opposite.channel.request('chats.list');
  opposite.say({ t: 'res', id: 2, ok: false });
  await expect(next).rejects.toThrow('internal');
});

test('a request that is too large fails alone', async () => {
  const opposite = greeted();
  const huge = 'a'.repeat(16 * 1024 * 1024);
  await expect(opposite.channel.request('files', huge)).rejects.toThrow('message-too-large');
  expect(opposite.channel.closed).toBe(false);
});

test('a long message leaves piece by piece, and all that comes later stays behind it', () => {
  const opposite = greeted();
  const { channel } = opposite;
  const clear: (() => void)[] = [];
  opposite.whenClear = act => clear.push(act);
  channel.event('a'.repeat(2 * CHUNK));
  channel.whenClear(() => channel.event('last'));
  channel.event('short');
  const pieces: number[] = [];
  for (let act = clear.shift(); act; act = clear.shift()) {
    act();
    pieces.push(opposite.sent.length);
    if (pieces.length > 10) break;
  }
  const chunks = opposite.chunks();
  expect(chunks.map(chunk => chunk[0])).toEqual([0, 0, 1, 1, 1]);
  expect(chunks.slice(3).map(chunk => JSON.parse(chunk.subarray(1).toString()).e)).toEqual([
    'short',
    'last',
  ]);
  expect(Math.max(...pieces.map((sent, index) => sent - (pieces[index - 1] ?? sent)))).toBe(1);
});

test('a channel that closes in the midst of a long message says no more of it', () => {
  const opposite = greeted();
  const clear: (() => void)[] = [];
  opposite.whenClear = act => clear.push(act);
  opposite.channel.event('a'.repeat(2 * CHUNK));
  clear.shift()?.();
  opposite.channel.close('revoked');
  for (const act of clear) act();
  expect(opposite.chunks()).toHaveLength(2);
});
