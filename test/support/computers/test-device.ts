/**
 * A device of an account, registered at the stand-in router and linked to its relay: the opposite of
 * the computer under test. Of platform "web" it is a browser with the web edition.
 */
import { onTestFinished } from 'vitest';
import type { AccountUser } from '../../../src/domain/account/auth-state.ts';
import type { DevicePlatform, Presence } from '../../../src/domain/computers/devices.ts';
import { b64u, fromB64u } from '../../../src/main/services/computers/channel/base64url.ts';
import { newSeed, xPublic } from '../../../src/main/services/computers/channel/key-agreement.ts';
import { channelPrologue } from '../../../src/main/services/computers/channel/noise.ts';
import {
  acceptChannel,
  newChannelId,
  openChannel,
} from '../../../src/main/services/computers/channel/open-channel.ts';
import type { SecureChannel } from '../../../src/main/services/computers/channel/secure-channel.ts';
import { RemoteControlRouter } from '../../../src/main/services/computers/registry/remote-control-router.ts';
import { RelayClient } from '../../../src/main/services/computers/relay/relay-client.ts';
import type { StandInRouter } from '../../../stand-ins/router/start.ts';

export interface TestDeviceOptions {
  readonly name?: string;
  readonly platform?: DevicePlatform;
  readonly hosting?: boolean;
  readonly user?: AccountUser;
}

interface Channel {
  readonly take: (frame: Uint8Array) => void;
  readonly channel?: SecureChannel;
}

export class TestDevice {
  readonly router: RemoteControlRouter;
  readonly relay: RelayClient;
  readonly staticSeed = newSeed();
  /** Every change of its link: "ready" or why there is none. */
  readonly links: string[] = [];
  readonly presences = new Map<string, Presence>();
  /** Takes the channels that others open; without it nobody gets an answer. */
  onChannel: ((channel: SecureChannel) => void) | undefined;
  #id = '';
  /** By the other device and the channel's id. */
  readonly #channels = new Map<string, Channel>();

  constructor(router: StandInRouter, user?: AccountUser) {
    const issued = router.issueKey(user);
    this.router = new RemoteControlRouter({
      current: () => ({
        kind: 'signed-in',
        routerUrl: router.url,
        keyLabel: '',
        user: issued.user,
      }),
      key: () => issued.key,
      routerUrl: () => router.url,
    });
    this.relay = new RelayClient({
      url: () => this.router.relayUrl(),
      ticket: async () => (await this.router.ticket()).ticket,
      frame: (from, id, bytes) => void this.#take(from, id, bytes),
      presence: (device, state) => this.presences.set(device, state),
      devices: () => {},
      undeliverable: (peer, id) => this.#end(`${peer} ${id}`),
      status: (connected, error, presence) => {
        this.links.push(connected ? 'ready' : (error ?? 'lost'));
        if (!connected) for (const key of this.#channels.keys()) this.#end(key);
        for (const [device, { state }] of Object.entries(presence)) {
          this.presences.set(device, state);
        }
      },
    });
  }

  get id(): string {
    return this.#id;
  }

  async register({ name = 'Test', platform = 'linux', hosting = false }: TestDeviceOptions) {
    const staticKey = b64u(xPublic(this.staticSeed));
    const device = await this.router.register({ name, platform, staticKey, hosting });
    this.#id = device.id;
    return device;
  }

  /** A channel as a controller opens it, ready for requests. */
  async open(hostId: string): Promise<SecureChannel> {
    const channel = await this.begin(hostId);
    await channel.opened;
    return channel;
  }

  /** The same before the host has answered, if it ever does. */
  async begin(hostId: string, staticSeed: Uint8Array = this.staticSeed): Promise<SecureChannel> {
    const { devices } = await this.router.devices();
    const host = devices.find(({ id }) => id === hostId);
    if (!host) throw new Error('The account has no such device');
    const id = newChannelId();
    const { channel, answer } = openChannel({
      id,
      peer: hostId,
      staticSeed,
      peerStatic: fromB64u(host.staticKey),
      prologue: channelPrologue(hostId, this.#id),
      outlet: this.relay.outlet(hostId, id),
    });
    this.#channels.set(`${hostId} ${id}`, { channel, take: answer });
    return channel;
  }

  async #take(from: string, id: string, bytes: Uint8Array): Promise<void> {
    const key = `${from} ${id}`;
    const known = this.#channels.get(key);
    if (known || !this.onChannel) {
      known?.take(bytes);
      return;
    }
    // What follows the first frame waits until the sender's key is known.
    const waiting: Uint8Array[] = [];
    this.#channels.set(key, { take: frame => waiting.push(frame) });
    const { devices } = await this.router.devices();
    const staticKey = devices.find(device => device.id === from)?.staticKey;
    const channel = acceptChannel({
      id,
      peer: from,
      staticSeed: this.staticSeed,
      prologue: channelPrologue(this.#id, from),
      outlet: this.relay.outlet(from, id),
      firstFrame: bytes,
      accepts: remoteStatic => b64u(remoteStatic) === staticKey,
    });
    if (!channel) {
      this.#channels.delete(key);
      return;
    }
    this.onChannel(channel);
    this.#channels.set(key, { channel, take: frame => channel.receive(frame) });
    for (const frame of waiting) channel.receive(frame);
  }

  #end(key: string): void {
    this.#channels.get(key)?.channel?.close('offline', false);
    this.#channels.delete(key);
  }
}

/** Registered and linked; its link ends with the test. */
export async function startTestDevice(
  router: StandInRouter,
  options: TestDeviceOptions = {},
): Promise<TestDevice> {
  const device = new TestDevice(router, options.user);
  await device.register(options);
  onTestFinished(() => device.relay.stop());
  device.relay.start();
  while (!device.relay.connected) await new Promise(resolve => setTimeout(resolve, 5));
  return device;
}
