/**
 * Carries frames between the devices of an account, in their order, and tells each device who is
 * there. It says itself from whom a frame comes; what the frame holds it can't read.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { z } from 'zod';
import { OWN_PRESENCES, type Presence } from '../../../src/domain/computers/devices.ts';
import type { AccountDevices } from './account-devices.ts';
import {
  type FrameFault,
  FrameFaults,
  type RelayedFrame,
  underNewChannel,
  withFlippedBit,
} from './relay-faults.ts';

const MESSAGE_MAX = 1024 * 1024;
const SERVICE_RESTART = 1012;

const frameSchema = z.discriminatedUnion('t', [
  z.object({ t: z.literal('auth'), ticket: z.string() }),
  z.object({ t: z.literal('presence'), state: z.enum(OWN_PRESENCES) }),
  z.object({ t: z.literal('send'), to: z.string(), ch: z.string().length(22), d: z.string() }),
  z.object({ t: z.literal('ping') }),
  z.object({ t: z.literal('pong') }),
]);

export class DeviceRelay {
  readonly #devices: AccountDevices;
  readonly #server = new WebSocketServer({ noServer: true, maxPayload: MESSAGE_MAX });
  readonly #links = new Map<string, WebSocket>();
  readonly #faults = new FrameFaults();
  readonly #records = new Set<RelayedFrame[]>();
  /** What is held back, by its direction. */
  readonly #held = new Map<string, RelayedFrame[]>();
  readonly #overtaken = new Map<string, RelayedFrame>();

  constructor(devices: AccountDevices) {
    this.#devices = devices;
    devices.onChange = (email, by) => this.#tellAccount(email, { t: 'devices' }, by);
  }

  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.#server.handleUpgrade(request, socket, head, link => {
      let device: string | undefined;
      link.on('message', (data, isBinary) => {
        const frame = isBinary ? undefined : frameIn(String(data));
        if (!frame) tell(link, { t: 'error', code: 'invalid-frame' });
        else if (device) this.#take(device, link, frame);
        else device = this.#admit(link, frame);
      });
      link.on('close', () => {
        if (device) this.#lose(device, link);
      });
      link.on('error', () => {});
    });
  }

  /** Spoils a frame of those that come from now on. */
  cause(fault: FrameFault): void {
    this.#faults.add(fault);
  }

  /** Lets go what is held back, in its order. */
  release(): void {
    const held = [...this.#held.values()].flat();
    this.#held.clear();
    for (const frame of held) this.#deliver(frame);
  }

  /** All frames from now on, as they came in: whoever listens here sees no more. */
  record(): readonly RelayedFrame[] {
    const record: RelayedFrame[] = [];
    this.#records.add(record);
    return record;
  }

  /** Which devices have a link now. */
  get connected(): readonly string[] {
    return [...this.#links.keys()];
  }

  /** Says to one device what the relay says when it refuses something. */
  refuse(deviceId: string, code: string): void {
    const link = this.#links.get(deviceId);
    if (link) tell(link, { t: 'error', code });
  }

  /** Ends the links of one device, or of all, as a restart of the relay does. */
  disconnect(deviceId?: string): void {
    for (const [device, link] of this.#links) {
      if (deviceId === undefined || device === deviceId) link.close(SERVICE_RESTART);
    }
  }

  /** Sends away the devices whose keys are no longer in force. */
  endRevoked(email?: string): void {
    for (const [device, link] of this.#links) {
      if (this.#devices.accountOf(device) !== undefined) continue;
      tell(link, { t: 'error', code: 'revoked' });
      link.close();
    }
    if (email !== undefined) this.#tellAccount(email, { t: 'devices' });
  }

  #admit(link: WebSocket, frame: z.infer<typeof frameSchema>): string | undefined {
    const device = frame.t === 'auth' ? this.#devices.redeem(frame.ticket) : undefined;
    if (!device) {
      tell(link, { t: 'error', code: 'auth-failed' });
      link.close();
      return undefined;
    }
    const id = device.device_id;
    const earlier = this.#links.get(id);
    this.#links.set(id, link);
    earlier?.close();
    const others = this.#devices.list(this.#devices.accountOf(id) ?? '');
    const presence = Object.fromEntries(others.map(each => [each.device_id, each.presence]));
    tell(link, { t: 'ready', device_id: id, presence });
    return id;
  }

  #take(device: string, link: WebSocket, frame: z.infer<typeof frameSchema>): void {
    if (frame.t === 'ping') tell(link, { t: 'pong' });
    if (frame.t === 'presence') this.#setPresence(device, frame.state);
    if (frame.t !== 'send') return;
    const relayed = { from: device, to: frame.to, channel: frame.ch, data: frame.d };
    for (const record of this.#records) record.push(relayed);
    this.#carry(relayed);
  }

  #carry(frame: RelayedFrame): void {
    const direction = `${frame.from} ${frame.to}`;
    const held = this.#held.get(direction);
    if (held) {
      held.push(frame);
      return;
    }
    const fault = this.#faults.take(frame);
    if (fault?.kind === 'unanswered') this.#held.set(`${frame.to} ${frame.from}`, []);
    if (fault?.kind === 'swap') this.#overtaken.set(direction, frame);
    else for (const each of this.#spoiled(frame, fault)) this.#deliver(each);
    if (fault?.kind === 'cut') this.#cut(frame);
    if (fault?.kind === 'swap') return;
    const overtaken = this.#overtaken.get(direction);
    this.#overtaken.delete(direction);
    if (overtaken) this.#deliver(overtaken);
  }

  /** What arrives in place of the frame. */
  #spoiled(frame: RelayedFrame, fault: FrameFault | undefined): readonly RelayedFrame[] {
    switch (fault?.kind) {
      case 'drop':
        return [];
      case 'cut':
        return fault.when === 'after' ? [frame] : [];
      case 'duplicate':
        return [frame, frame];
      case 'flip':
        return [withFlippedBit(frame)];
      case 'replay':
        return [frame, ...Array.from({ length: fault.times ?? 1 }, () => underNewChannel(frame))];
      case 'forge':
        return [{ ...frame, from: fault.as }];
      default:
        return [frame];
    }
  }

  #deliver({ from, to, channel, data }: RelayedFrame): void {
    const account = this.#devices.accountOf(from);
    const link = this.#links.get(to);
    if (link && account !== undefined && account === this.#devices.accountOf(to)) {
      tell(link, { t: 'recv', from, ch: channel, d: data });
      return;
    }
    const sender = this.#links.get(from);
    if (sender) tell(sender, { t: 'undeliverable', to, ch: channel });
  }

  #cut({ from, to }: RelayedFrame): void {
    this.disconnect(from);
    this.disconnect(to);
  }

  #lose(device: string, link: WebSocket): void {
    if (this.#links.get(device) !== link) return;
    this.#links.delete(device);
    const account = this.#devices.accountOf(device);
    const known = this.#devices.list(account ?? '').find(each => each.device_id === device);
    // A computer that went to sleep loses its link too.
    if (known && known.presence.state !== 'sleeping') this.#setPresence(device, 'offline');
  }

  #setPresence(device: string, state: Presence): void {
    const presence = this.#devices.setPresence(device, state);
    const account = this.#devices.accountOf(device);
    if (account === undefined) return;
    this.#tellAccount(account, { t: 'presence', device_id: device, ...presence }, device);
  }

  #tellAccount(email: string, frame: object, except?: string): void {
    for (const { device_id } of this.#devices.list(email)) {
      const link = this.#links.get(device_id);
      if (link && device_id !== except) tell(link, frame);
    }
  }
}

function frameIn(text: string): z.infer<typeof frameSchema> | undefined {
  try {
    return frameSchema.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}

function tell(link: WebSocket, frame: object): void {
  link.send(JSON.stringify(frame), () => {});
}
