import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RelayClient } from './relay-client.ts';

const DEVICE = 'b'.repeat(26);
const CHANNEL = 'c'.repeat(22);
const FRAME = Buffer.from('frame');

/** The relay's end of a link, in our own hands. */
class Link {
  readonly sent: { readonly t: string }[] = [];
  bufferedAmount = 0;
  onopen = () => {};
  onclose = () => {};
  onmessage = (_event: { readonly data: unknown }) => {};

  send(text: string): void {
    this.sent.push(JSON.parse(text));
  }

  close(): void {}

  tell(frame: object | string): void {
    this.onmessage({ data: typeof frame === 'string' ? frame : JSON.stringify(frame) });
  }

  /** What kinds of frames came since the last look. */
  heard(): readonly string[] {
    return this.sent.splice(0).map(({ t }) => t);
  }
}

class Device {
  readonly links: Link[] = [];
  readonly statuses: (string | null)[] = [];
  readonly frames: string[] = [];
  ticket = async () => 'ticket';
  readonly relay = new RelayClient({
    url: () => 'ws://relay',
    ticket: () => this.ticket(),
    frame: (_, __, bytes) => this.frames.push(Buffer.from(bytes).toString()),
    presence: () => {},
    devices: () => {},
    undeliverable: () => {},
    status: (connected, error) => this.statuses.push(connected ? 'ready' : error),
    socket: () => {
      const link = new Link();
      this.links.push(link);
      return link as unknown as WebSocket;
    },
  });

  get link(): Link {
    const link = this.links.at(-1);
    if (!link) throw new Error('there is no link');
    return link;
  }

  async start(): Promise<void> {
    this.relay.start();
    await vi.advanceTimersByTimeAsync(0);
  }

  beReady(): void {
    this.link.onopen();
    this.link.tell({ t: 'ready', device_id: DEVICE });
  }

  send(count: number): void {
    for (let index = 0; index < count; index += 1) this.relay.send(DEVICE, CHANNEL, FRAME);
  }
}

async function readyDevice(): Promise<Device> {
  const device = new Device();
  await device.start();
  device.beReady();
  expect(device.link.heard()).toEqual(['auth', 'presence']);
  device.statuses.length = 0;
  return device;
}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('frames leave at the pace of the relay, and what keeps the link goes ahead of them', async () => {
  const device = await readyDevice();
  const { relay, link } = device;
  device.send(30);
  const acts: string[] = [];
  relay.whenClear(() => {
    acts.push('first');
    device.send(25);
  });
  relay.whenClear(() => acts.push('second'));
  relay.setPresence('busy');
  expect(link.heard()).toEqual([...Array(24).fill('send'), 'presence']);
  vi.advanceTimersByTime(50);
  expect(link.heard()).toHaveLength(5);
  expect(acts).toEqual([]);
  vi.advanceTimersByTime(10);
  expect(acts).toEqual(['first']);
  vi.advanceTimersByTime(260);
  expect(acts).toEqual(['first', 'second']);
});

test('frames wait while the network is slower than the relay', async () => {
  const device = await readyDevice();
  device.link.bufferedAmount = 3 * 1024 * 1024;
  device.send(2);
  vi.advanceTimersByTime(1000);
  expect(device.link.heard()).toEqual([]);
  device.link.bufferedAmount = 0;
  vi.advanceTimersByTime(10);
  expect(device.link.heard()).toEqual(['send', 'send']);
});

test('one frame more than may wait ends the link, and nobody waits for those that were lost', async () => {
  const device = await readyDevice();
  device.send(24 + 4096);
  const act = vi.fn();
  device.relay.whenClear(act);
  expect(() => device.send(1)).toThrow('remote-control-relay-offline');
  expect(device.statuses).toEqual([null, 'remote-control-relay-overloaded']);
  expect(act).toHaveBeenCalledOnce();
  expect(() => device.send(1)).toThrow('remote-control-relay-offline');
});

test.each([
  ['another device id', 'short', CHANNEL, FRAME],
  ['another channel id', DEVICE, CHANNEL.slice(1), FRAME],
  ['too much in it', DEVICE, CHANNEL, Buffer.alloc(98_305)],
])('a frame with %s is refused alone', async (_, device, channel, bytes) => {
  const { relay } = await readyDevice();
  expect(() => relay.send(device, channel, bytes)).toThrow('remote-control-frame-invalid');
  expect(relay.connected).toBe(true);
});

test.each([
  ['remote-control-update-required', 0],
  ['remote-control-router-unavailable', 1],
])(
  'a ticket refused with %s is asked for again %i times in a second or so',
  async (code, again) => {
    const device = new Device();
    device.ticket = vi.fn(async () => {
      throw new Error(code);
    });
    await device.start();
    expect(device.statuses).toEqual([code]);
    await vi.advanceTimersByTimeAsync(1300);
    expect(device.ticket).toHaveBeenCalledTimes(1 + again);
  },
);

test.each<[string, (link: Link) => void, readonly (string | null)[], boolean]>([
  ['it closes', link => link.onclose(), [null, null], true],
  ['it says too much', link => link.tell('a'.repeat(1_048_577)), [null, 'frame-invalid'], true],
  [
    'it is overrun',
    link => link.tell({ t: 'error', code: 'rate-limited' }),
    [null, 'relay-rate-limited'],
    true,
  ],
  [
    'the sign-in ended',
    link => link.tell({ t: 'error', code: 'revoked' }),
    [null, 'revoked'],
    false,
  ],
  [
    'it says what nobody knows',
    link => link.tell({ t: 'presence', device_id: DEVICE, state: 'away', at: 1 }),
    [],
    false,
  ],
  ['it refuses something else', link => link.tell({ t: 'error', code: 'odd' }), [], false],
])('what follows when %s', async (_, happen, statuses, connectsAgain) => {
  const device = await readyDevice();
  happen(device.link);
  const codes = device.statuses.map(code => code?.replace('remote-control-', '') ?? null);
  expect(codes).toEqual(statuses);
  await vi.advanceTimersByTimeAsync(1300);
  expect(device.links).toHaveLength(connectsAgain ? 2 : 1);
});

test('a relay that falls silent is left, at the start as well as later', async () => {
  const device = new Device();
  await device.start();
  device.link.onopen();
  await vi.advanceTimersByTimeAsync(75_000);
  expect(device.statuses).toEqual(['remote-control-relay-silent']);
  await vi.advanceTimersByTimeAsync(1300);
  device.beReady();
  device.link.heard();
  await vi.advanceTimersByTimeAsync(75_000);
  expect(device.link.heard()).toEqual(['ping', 'ping', 'ping']);
  await vi.advanceTimersByTimeAsync(25_000);
  expect(device.statuses.slice(1)).toEqual(['ready', null, 'remote-control-relay-silent']);
});

test('a device that registers again after every refusal does so ever more seldom', async () => {
  const device = new Device();
  device.ticket = vi.fn(async () => {
    throw new Error('remote-control-conflict');
  });
  for (const longest of [0, 1250, 2500, 5000]) {
    const before = vi.mocked(device.ticket).mock.calls.length;
    await device.start();
    if (longest > 0) expect(device.ticket).toHaveBeenCalledTimes(before);
    await vi.advanceTimersByTimeAsync(longest);
    expect(device.ticket).toHaveBeenCalledTimes(before + 1);
  }
});

test('a connection that was begun again gives up the one before it', async () => {
  const device = new Device();
  const tickets = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
  let asked = 0;
  device.ticket = () => {
    asked += 1;
    return tickets[asked - 1]?.promise ?? Promise.reject(new Error('too many'));
  };
  await device.start();
  device.relay.kick();
  for (const ticket of tickets) ticket.resolve('ticket');
  await vi.advanceTimersByTimeAsync(0);
  expect(device.links).toHaveLength(1);
  device.relay.stop();
  device.relay.kick();
  await vi.advanceTimersByTimeAsync(100_000);
  expect(device.links).toHaveLength(1);
});

test('what is received is handed on up to the size of a frame', async () => {
  const device = await readyDevice();
  const recv = (bytes: Buffer) =>
    device.link.tell({ t: 'recv', from: DEVICE, ch: CHANNEL, d: bytes.toString('base64url') });
  recv(FRAME);
  recv(Buffer.alloc(98_305));
  expect(device.frames).toEqual(['frame']);
  expect(device.relay.connected).toBe(true);
});
