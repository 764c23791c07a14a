/**
 * Keeps one link to the relay of the router while remote control is active. The relay carries the
 * frames of channels between the account's devices and tells which of them are there.
 */
import {
  type DevicePresence,
  type OwnPresence,
  PEER_DEVICE_ID_PATTERN,
  type Presence,
} from '../../../../domain/computers/devices.ts';
import { backoffMs } from '../../../../shared/backoff.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { b64u } from '../channel/base64url.ts';
import type { ChannelOutlet } from '../channel/secure-channel.ts';
import { FrameOutbox } from './frame-outbox.ts';
import {
  CHANNEL_ID_PATTERN,
  type IncomingFrame,
  incomingFrame,
  type OutgoingFrame,
} from './relay-frames.ts';

const PING_MS = 25_000;
const SILENCE_MS = 75_000;
const BACKOFF_MS = 1000;
const MAX_BACKOFF_MS = 60_000;
const MAX_RELAY_PAYLOAD = 96 * 1024;
/** In characters. */
const MESSAGE_MAX = 1024 * 1024;
/** What may wait in the socket itself: a full burst of the largest frames. */
const SOCKET_BACKLOG_MAX = 2 * 1024 * 1024;

/** Refusals that trying again doesn't change. */
const FINAL_REFUSALS: ReadonlySet<string> = new Set([
  'remote-control-forbidden',
  'remote-control-sign-in-required',
  'remote-control-conflict',
  'remote-control-update-required',
]);

export type PresenceMap = Readonly<Record<string, DevicePresence>>;

interface RelayHandlers {
  readonly frame: (from: string, channelId: string, bytes: Uint8Array) => void;
  readonly presence: (deviceId: string, state: Presence, at: number) => void;
  /** The account's device list changed. */
  readonly devices: () => void;
  readonly undeliverable: (deviceId: string, channelId: string) => void;
  /** The map is empty unless connected. */
  readonly status: (connected: boolean, error: string | null, presence: PresenceMap) => void;
}

export interface RelayClientOptions extends RelayHandlers {
  /** Undefined when signed out. */
  readonly url: () => string | undefined;
  /** Lets this device in once. The message of a failure is its code. */
  readonly ticket: () => Promise<string>;
  readonly log?: ((line: string) => void) | undefined;
  readonly socket?: ((url: string) => WebSocket) | undefined;
}

export class RelayClient {
  readonly #options: RelayClientOptions;
  readonly #outbox = new FrameOutbox({
    send: text => this.#write(text),
    isClogged: () => (this.#socket?.bufferedAmount ?? 0) > SOCKET_BACKLOG_MAX,
  });
  #socket: WebSocket | undefined;
  #isRunning = false;
  #isReady = false;
  #presence: OwnPresence = 'online';
  /** Counts the connections that were begun: an older one gives up at its next step. */
  #connection = 0;
  /** Since the link was last ready. */
  #attempts = 0;
  /** In a row, each of which ended this client. */
  #refusals = 0;
  #heardAt = 0;
  #retry: NodeJS.Timeout | undefined;
  #starting: NodeJS.Timeout | undefined;
  #pinging: NodeJS.Timeout | undefined;

  constructor(options: RelayClientOptions) {
    this.#options = options;
  }

  get connected(): boolean {
    return this.#isReady;
  }

  /**
   * Connects at once, unless the router or the relay has just refused this device: whoever registers
   * it again after each refusal must not do so without a pause.
   */
  start(): void {
    if (this.#isRunning) return;
    this.#isRunning = true;
    this.#attempts = 0;
    if (this.#refusals === 0) void this.#connect();
    else this.#connectAfter(this.#refusals - 1);
  }

  stop(): void {
    this.#isRunning = false;
    this.#connection += 1;
    clearTimeout(this.#retry);
    this.#drop();
  }

  /** Connects at once: the computer woke up, or the device has registered again. */
  kick(): void {
    if (!this.#isRunning) return;
    this.#drop();
    this.#attempts = 0;
    void this.#connect();
  }

  setPresence(presence: OwnPresence): void {
    if (presence === this.#presence) return;
    this.#presence = presence;
    if (this.#isReady) this.#post({ t: 'presence', state: presence });
  }

  /** Queues one frame of a channel or fails. */
  send(deviceId: string, channelId: string, bytes: Uint8Array): void {
    if (!this.#isReady) throw new Error('remote-control-relay-offline');
    const isAddressed = PEER_DEVICE_ID_PATTERN.test(deviceId) && CHANNEL_ID_PATTERN.test(channelId);
    if (!isAddressed || bytes.length > MAX_RELAY_PAYLOAD) {
      throw new Error('remote-control-frame-invalid');
    }
    // None of it needs escaping, and looking for that takes as long as sealing the frame.
    const text = `{"t":"send","to":"${deviceId}","ch":"${channelId}","d":"${b64u(bytes)}"}`;
    const hasRoom = this.#outbox.hasRoomFor(text);
    if (!hasRoom) this.#reconnect('remote-control-relay-overloaded');
    if (!hasRoom || !this.#outbox.add(text)) throw new Error('remote-control-relay-offline');
  }

  /**
   * Acts once every frame has left, or the link is gone. Whatever is large or can wait is sent so:
   * the outbox never fills with it.
   */
  whenClear(act: () => void): void {
    this.#outbox.whenClear(() => this.#guarded(act));
  }

  /** The way of one channel to the other device. */
  outlet(deviceId: string, channelId: string): ChannelOutlet {
    return {
      write: frame => this.send(deviceId, channelId, frame),
      whenClear: act => this.whenClear(act),
    };
  }

  async #connect(): Promise<void> {
    clearTimeout(this.#retry);
    this.#connection += 1;
    const connection = this.#connection;
    const url = this.#options.url();
    if (url === undefined) {
      this.#reconnect('remote-control-sign-in-required');
      return;
    }
    try {
      const ticket = await this.#options.ticket();
      if (connection === this.#connection) this.#open(url, ticket);
    } catch (error) {
      if (connection !== this.#connection) return;
      const code = messageOf(error);
      if (FINAL_REFUSALS.has(code)) this.#end(code);
      else this.#reconnect(code);
    }
  }

  #open(url: string, ticket: string): void {
    let socket: WebSocket;
    try {
      socket = this.#options.socket?.(url) ?? new WebSocket(url);
    } catch {
      this.#reconnect('remote-control-relay-unavailable');
      return;
    }
    this.#socket = socket;
    this.#starting = setTimeout(
      () => this.#reconnect('remote-control-relay-silent'),
      SILENCE_MS,
    ).unref();
    socket.onopen = () => {
      this.#heardAt = performance.now();
      this.#post({ t: 'auth', ticket });
    };
    socket.onclose = () => {
      this.#reconnect(this.#isReady ? null : 'remote-control-relay-unavailable');
    };
    socket.onmessage = ({ data }) => this.#receive(data);
  }

  #receive(data: unknown): void {
    this.#heardAt = performance.now();
    if (typeof data !== 'string' || data.length > MESSAGE_MAX) {
      this.#reconnect('remote-control-frame-invalid');
      return;
    }
    const frame = frameIn(data);
    if (frame) this.#guarded(() => this.#take(frame));
    else this.#options.log?.('remote-control: relay frame ignored');
  }

  #take(frame: IncomingFrame): void {
    const options = this.#options;
    switch (frame.t) {
      case 'ready':
        this.#beReady(frame.presence);
        break;
      case 'presence':
        options.presence(frame.device_id, frame.state, frame.at);
        break;
      case 'recv': {
        const bytes = Buffer.from(frame.d, 'base64url');
        if (bytes.length <= MAX_RELAY_PAYLOAD) options.frame(frame.from, frame.ch, bytes);
        break;
      }
      case 'undeliverable':
        options.undeliverable(frame.to, frame.ch);
        break;
      case 'devices':
        options.devices();
        break;
      case 'ping':
        this.#post({ t: 'pong' });
        break;
      case 'pong':
        break;
      case 'error':
        this.#takeError(frame.code);
    }
  }

  #beReady(presence: PresenceMap): void {
    clearTimeout(this.#starting);
    this.#isReady = true;
    this.#attempts = 0;
    this.#outbox.open();
    if (!this.#post({ t: 'presence', state: this.#presence })) return;
    clearInterval(this.#pinging);
    this.#pinging = setInterval(() => this.#ping(), PING_MS).unref();
    this.#tell(true, null, presence);
  }

  #ping(): void {
    // The link has lasted.
    this.#refusals = 0;
    const isSilent = performance.now() - this.#heardAt > SILENCE_MS;
    if (isSilent) this.#reconnect('remote-control-relay-silent');
    else this.#post({ t: 'ping' });
  }

  #takeError(code: string): void {
    if (code === 'revoked') {
      this.#end(code);
      return;
    }
    if (code === 'auth-failed') {
      this.#reconnect('remote-control-relay-auth-failed');
      return;
    }
    this.#options.log?.(`remote-control: relay error ${code}`);
    if (code === 'rate-limited') this.#reconnect('remote-control-relay-rate-limited');
  }

  /** Goes ahead of the channel frames that wait. */
  #post(frame: OutgoingFrame): boolean {
    return this.#write(JSON.stringify(frame));
  }

  #write(text: string): boolean {
    try {
      this.#socket?.send(text);
      return this.#socket !== undefined;
    } catch {
      this.#reconnect('remote-control-relay-unavailable');
      return false;
    }
  }

  /** Only who made this client starts it again. */
  #end(code: string): void {
    this.#refusals += 1;
    this.stop();
    this.#tell(false, code);
  }

  #reconnect(code: string | null): void {
    const connection = this.#connection;
    const isSuperseded = () => !this.#isRunning || connection !== this.#connection;
    this.#drop();
    if (isSuperseded()) return;
    this.#tell(false, code);
    // Whoever heard of it may have stopped this client, or connected at once.
    if (isSuperseded()) return;
    this.#connectAfter(this.#attempts);
    this.#attempts += 1;
  }

  /** Waits longer the more has failed, and not as long as every other device. */
  #connectAfter(failures: number): void {
    const wait = backoffMs(failures, BACKOFF_MS, MAX_BACKOFF_MS) * (0.75 + Math.random() / 2);
    clearTimeout(this.#retry);
    this.#retry = setTimeout(() => void this.#connect(), wait).unref();
  }

  #drop(): void {
    clearTimeout(this.#starting);
    clearInterval(this.#pinging);
    const [socket, wasReady] = [this.#socket, this.#isReady];
    this.#socket = undefined;
    this.#isReady = false;
    this.#outbox.clear();
    if (socket) abandon(socket);
    if (wasReady) this.#tell(false, null);
    this.#outbox.release();
  }

  #tell(connected: boolean, error: string | null, presence: PresenceMap = {}): void {
    this.#guarded(() => this.#options.status(connected, error, presence));
  }

  /** A failure of those who listen is theirs: the link goes on. */
  #guarded(act: () => void): void {
    try {
      act();
    } catch (error) {
      this.#options.log?.(`remote-control: relay: ${messageOf(error)}`);
    }
  }
}

function frameIn(text: string): IncomingFrame | undefined {
  try {
    return incomingFrame.safeParse(JSON.parse(text)).data;
  } catch {
    return undefined;
  }
}

function abandon(socket: WebSocket): void {
  socket.onopen = null;
  socket.onclose = null;
  socket.onmessage = null;
  try {
    socket.close(1000);
  } catch {
    // It never opened.
  }
}
