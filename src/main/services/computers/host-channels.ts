/**
 * Lets the account's other devices open channels to this computer. The relay's word for who sends is
 * only a hint: the handshake proves it, by the key that the router lists for that device.
 */
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AccountDevices } from './account-devices.ts';
import { b64u } from './channel/base64url.ts';
import { channelPrologue } from './channel/noise.ts';
import { acceptChannel } from './channel/open-channel.ts';
import type { ChannelOutlet, SecureChannel } from './channel/secure-channel.ts';
import type { RemoteControlHost } from './host/remote-control-host.ts';
import type { Registration } from './registration.ts';
import { staticKeyOf } from './registry/device-key-store.ts';

const CHANNELS_MAX = 64;
const DEVICES_FRESH_MS = 120_000;
/** Whoever only repeats a recorded first message can't greet. */
const GREETING_MS = 15_000;

export interface HostChannelsOptions {
  readonly host: RemoteControlHost;
  readonly registration: Registration;
  readonly devices: AccountDevices;
  readonly outlet: (deviceId: string, channelId: string) => ChannelOutlet;
  /** Whether the device may open a channel now. */
  readonly admits: (deviceId: string) => boolean;
  /** Controllers came or went. */
  readonly changed: () => void;
  readonly log: (line: string) => void;
}

export class HostChannels {
  readonly #options: HostChannelsOptions;
  readonly #channels = new Map<string, SecureChannel>();
  readonly #greeted = new Set<SecureChannel>();
  /** First messages that wait for the newest list of devices. */
  readonly #waiting = new Set<string>();

  constructor(options: HostChannelsOptions) {
    this.#options = options;
  }

  /** The devices that have proven themselves, each once. */
  get controllers(): readonly string[] {
    return [...new Set([...this.#greeted].map(({ peer }) => peer))];
  }

  /** Takes a frame of a channel that wasn't opened from here. */
  frame(from: string, channelId: string, bytes: Uint8Array): void {
    const key = `${from}:${channelId}`;
    const channel = this.#channels.get(key);
    if (channel) channel.receive(bytes);
    else if (!this.#waiting.has(key)) void this.#answer(key, from, channelId, bytes);
  }

  async #answer(key: string, from: string, channelId: string, bytes: Uint8Array): Promise<void> {
    const { log } = this.#options;
    try {
      if (this.#needsList(from)) {
        this.#waiting.add(key);
        await this.#readList(from).finally(() => this.#waiting.delete(key));
      }
      this.#accept(key, from, channelId, bytes);
    } catch (error) {
      log(`remote-control: channel handshake failed: ${messageOf(error)}`);
    }
  }

  #needsList(from: string): boolean {
    const { devices } = this.#options;
    return !devices.get(from) || Date.now() - devices.readAt > DEVICES_FRESH_MS;
  }

  /** A reading that began before the device joined doesn't name it yet. */
  async #readList(from: string): Promise<void> {
    const { registration, devices } = this.#options;
    const underWay = registration.reading;
    await (underWay ?? registration.readDevices());
    if (underWay && !devices.get(from)) await registration.readDevices();
  }

  #accept(key: string, from: string, channelId: string, bytes: Uint8Array): void {
    const { host, registration, devices, outlet, admits, changed } = this.#options;
    const { keys, isActive } = registration;
    const device = devices.get(from);
    const { self } = devices;
    const isKnown = device && self !== null && from !== self;
    if (!isKnown || !isActive || !keys || !admits(from) || this.#channels.has(key)) return;
    const ownKey = staticKeyOf(keys);
    const channel = acceptChannel({
      id: channelId,
      peer: from,
      outlet: outlet(from, channelId),
      staticSeed: keys.staticSeed,
      prologue: channelPrologue(self, from),
      firstFrame: bytes,
      accepts(remoteStatic) {
        const proven = b64u(remoteStatic);
        return proven === device.staticKey && proven !== ownKey;
      },
    });
    if (!channel) return;
    if (this.#channels.size >= CHANNELS_MAX) {
      channel.close('busy');
      return;
    }
    this.#channels.set(key, channel);
    const greeting = setTimeout(() => channel.close('timeout', false), GREETING_MS).unref();
    host.attach(channel, () => {
      clearTimeout(greeting);
      this.#channels.delete(key);
      if (this.#greeted.delete(channel)) changed();
    });
    channel.opened.then(
      () => {
        clearTimeout(greeting);
        this.#greeted.add(channel);
        changed();
      },
      () => {},
    );
  }
}
