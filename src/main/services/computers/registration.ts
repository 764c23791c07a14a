/**
 * Makes this computer a device of the signed-in account, and keeps the list of the others. Each step
 * asks whether the sign-in is still the same: what belongs to an earlier one changes nothing.
 */

import { COMPUTER_NAME_MAX } from '../../../domain/computers/devices.ts';
import type { RemoteControlState } from '../../../domain/computers/remote-control.ts';
import { RemoteError } from '../../../domain/computers/remote-error.ts';
import { backoffMs } from '../../../shared/backoff.ts';
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { cutText } from '../../../shared/plain-text.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { InFlight, singleFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AccountDevices, DeviceChanges } from './account-devices.ts';
import { type DeviceKeyStore, type DeviceKeys, staticKeyOf } from './registry/device-key-store.ts';
import type { RemoteControlRouter, RouterIdentity } from './registry/remote-control-router.ts';
import { RouterApiError, transientRouterError } from './registry/router-api-error.ts';

const DEVICES_REFRESH_MS = 300_000;
const RETRY_MS = 3000;
const RETRY_MAX_MS = 120_000;

export interface RegistrationOptions {
  readonly router: RemoteControlRouter;
  readonly keys: Pick<DeviceKeyStore, 'load' | 'create' | 'forget'>;
  readonly devices: AccountDevices;
  /** This computer's own name. */
  readonly name: string;
  /** Whether the account's other devices may drive this computer. */
  readonly hosting: () => boolean;
  readonly log: (line: string) => void;
  /** The router no longer knows the sign-in with this tag. */
  readonly signedOut: (keyTag: string) => Promise<unknown>;
  readonly retryMs?: number;
}

/** What others do when the registration changes. */
export interface RegistrationEvents {
  /** The windows show something of it. */
  changed(): void;
  /** This device is on the account's list, and may use the relay. */
  active(): void;
  /** The router or the relay refuses this device: nothing goes on. */
  refused(): void;
  /** The sign-in ends, and all that works for it. The devices are those of its account. */
  ending(devices: readonly string[]): void;
  devicesChanged(changes: DeviceChanges): void;
}

export class Registration {
  readonly #options: RegistrationOptions;
  readonly #events: RegistrationEvents;
  readonly #queue = new SerialQueue<'registration'>();
  readonly #loadKeys: () => Promise<void>;
  readonly #reads = new InFlight<void, 'devices'>();
  #keys: DeviceKeys | undefined;
  #erasing: Promise<void> = Promise.resolve();
  #status: RemoteControlState['status'] = 'off';
  #error: string | null = null;
  /** The tag of the sign-in that is registered or on its way to be. */
  #session: string | undefined;
  /** The tag of the one that the list belongs to. */
  #registeredFor: string | undefined;
  /** Moves with the end of every sign-in's work. */
  #epoch = 0;
  #refresher: NodeJS.Timeout | undefined;
  #retry: NodeJS.Timeout | undefined;
  #attempts = 0;
  #isDisposed = false;

  constructor(options: RegistrationOptions, events: RegistrationEvents) {
    this.#options = options;
    this.#events = events;
    this.#loadKeys = singleFlight(async () => {
      const stored = await options.keys.load();
      this.#keys ??= stored;
    });
  }

  get status(): RemoteControlState['status'] {
    return this.#status;
  }

  get error(): string | null {
    return this.#error;
  }

  /** The key that this device proves on its channels. */
  get keys(): DeviceKeys | undefined {
    return this.#keys;
  }

  get isActive(): boolean {
    return this.#status === 'active' && !this.#isDisposed;
  }

  /** After the sign-in was restored: or a new key would be published at every start. */
  async start(): Promise<void> {
    await this.#loadKeys();
    if (this.#isDisposed) return;
    void this.sync();
    this.#events.changed();
  }

  /** Never fails: how it went shows in the status. */
  async sync(): Promise<void> {
    if (this.#isDisposed) return;
    try {
      await this.#queue.run('registration', () => this.#register());
    } catch (error) {
      this.#options.log(`remote-control: sync: ${messageOf(error)}`);
    }
  }

  /** Registers again at once, whatever failed before. */
  resync(): Promise<void> {
    this.#stopRetry();
    return this.sync();
  }

  async signInChanged(): Promise<void> {
    const identity = this.#options.router.identity();
    if (!identity || identity.keyTag !== this.#session) this.#endSession();
    if (!identity) this.#forgetKeys();
    await this.sync();
  }

  /** Reads the account's list; those who ask meanwhile wait for the same answer. */
  readDevices(): Promise<void> {
    return this.#reads.run('devices', () => this.#refresh());
  }

  /** The reading that is under way. */
  get reading(): Promise<void> | undefined {
    return this.#reads.pending('devices');
  }

  readDevicesInBackground(): void {
    this.readDevices().catch(error =>
      this.#options.log(`remote-control: devices: ${messageOf(error)}`),
    );
  }

  /** Nothing goes on until something changes. */
  refuse(code: string): void {
    this.#status = 'error';
    this.#error = code;
    this.#events.refused();
    this.#events.changed();
  }

  /** Fails unless that computer may be driven from here now. */
  assertPeer(deviceId: string): void {
    const { devices } = this.#options;
    if (!this.isActive || !this.#keys || devices.self === null) {
      throw new RemoteError('remote-control-not-active');
    }
    const device = devices.get(deviceId);
    if (!device || deviceId === devices.self || device.platform === 'web') {
      throw new RemoteError('remote-control-peer-unknown');
    }
    if (!device.hosting) throw new RemoteError('remote-control-peer-hosting-off');
  }

  /** The same, with a check that fails once the device or the sign-in is another one. */
  peerFence(deviceId: string): () => void {
    this.assertPeer(deviceId);
    const { devices } = this.#options;
    const assertSame = devices.authority.capture(deviceId);
    const keys = this.#keys;
    const staticKey = devices.get(deviceId)?.staticKey;
    return () => {
      assertSame();
      this.assertPeer(deviceId);
      if (this.#keys !== keys || devices.get(deviceId)?.staticKey !== staticKey) {
        throw new RemoteError('remote-control-peer-unknown');
      }
    };
  }

  dispose(): void {
    this.#isDisposed = true;
    this.#epoch += 1;
    this.#options.devices.authority.close();
    this.#stopRetry();
    clearInterval(this.#refresher);
  }

  async #register(): Promise<void> {
    if (this.#isDisposed) return;
    const { router, devices, hosting, name } = this.#options;
    const identity = router.identity();
    if (!identity) {
      this.#endSession();
      this.#become('off');
      return;
    }
    if (this.#session !== undefined && this.#session !== identity.keyTag) this.#endSession();
    this.#session = identity.keyTag;
    const isCurrent = this.#currentFor(identity.keyTag);
    if (this.#status === 'off' || this.#status === 'error') this.#become('connecting');
    try {
      const keys = await this.#keysFor(identity, isCurrent);
      if (!keys || !isCurrent()) return;
      const device = await router.register({
        name: registeredName(name),
        platform: keys.platform,
        staticKey: staticKeyOf(keys),
        hosting: hosting(),
      });
      if (!isCurrent()) return;
      devices.beSelf(device);
      this.#registeredFor = identity.keyTag;
      const isListed = await this.#takeList(isCurrent);
      if (!isCurrent()) return;
      if (!isListed) throw new RouterApiError('remote-control-not-registered', 0);
      this.#stopRetry();
      this.#refresher ??= setInterval(
        () => this.readDevicesInBackground(),
        DEVICES_REFRESH_MS,
      ).unref();
      this.#status = 'active';
      this.#error = null;
      this.#events.active();
      this.#events.changed();
    } catch (error) {
      if (isCurrent()) await this.#failed(error, identity);
    }
  }

  /** The key lasts as long as the sign-in: a new one ends every channel. */
  async #keysFor(
    { account, routerUrl, keyTag }: RouterIdentity,
    isCurrent: () => boolean,
  ): Promise<DeviceKeys | undefined> {
    await this.#loadKeys();
    await this.#erasing;
    if (!isCurrent()) return undefined;
    const held = this.#keys;
    const isHeld = held?.account === account && held.routerUrl === routerUrl && held.key === keyTag;
    if (isHeld) return held;
    const created = await this.#options.keys.create(account, routerUrl, keyTag);
    if (isCurrent()) this.#keys = created;
    return created;
  }

  #forgetKeys(): void {
    this.#erasing = this.#erasing.then(async () => {
      await this.#loadKeys().catch(() => {});
      this.#keys = undefined;
      await this.#options.keys.forget();
    });
  }

  async #refresh(): Promise<void> {
    const keyTag = this.#registeredFor;
    if (this.#isDisposed || this.#status === 'off' || keyTag === undefined) return;
    const isCurrent = this.#currentFor(keyTag);
    try {
      const isListed = await this.#takeList(isCurrent);
      if (!isListed && isCurrent()) void this.resync();
    } catch (error) {
      const identity = this.#options.router.identity();
      if (identity && isCurrent()) await this.#failed(error, identity);
    }
  }

  /** False: the router doesn't know this device. */
  async #takeList(isCurrent: () => boolean): Promise<boolean> {
    const { router, devices } = this.#options;
    const list = await router.devices();
    if (!isCurrent()) return true;
    if (list.self === null) return false;
    this.#events.devicesChanged(devices.replace(list.devices, list.self, Date.now()));
    this.#events.changed();
    return true;
  }

  async #failed(error: unknown, { keyTag }: RouterIdentity): Promise<void> {
    const { log, router, signedOut } = this.#options;
    if (error instanceof RouterApiError && error.status === 401) {
      this.#endSession();
      this.#become('off');
      if (router.identity()?.keyTag !== keyTag) return;
      await signedOut(keyTag).catch(cause => log(`remote-control: sign out: ${messageOf(cause)}`));
      return;
    }
    const code = error instanceof RouterApiError ? error.code : messageOf(error);
    if (transientRouterError(error) || code === 'remote-control-account-changed') {
      log(`remote-control: register: ${code}`);
      if (this.#status !== 'active') this.#become('connecting');
      this.#scheduleRetry(keyTag);
    } else if (error instanceof RouterApiError && error.status === 409) {
      this.refuse('remote-control-too-many-devices');
      this.#scheduleRetry(keyTag);
    } else {
      this.refuse(code);
    }
  }

  #scheduleRetry(keyTag: string): void {
    if (this.#isDisposed || this.#retry) return;
    const { retryMs = RETRY_MS, router } = this.#options;
    const delay = backoffMs(this.#attempts, retryMs, RETRY_MAX_MS);
    this.#attempts += 1;
    this.#retry = setTimeout(() => {
      this.#retry = undefined;
      if (router.identity()?.keyTag === keyTag) void this.sync();
    }, delay).unref();
  }

  #stopRetry(): void {
    clearTimeout(this.#retry);
    this.#retry = undefined;
    this.#attempts = 0;
  }

  #endSession(): void {
    const { devices } = this.#options;
    const known = devices.all.map(({ id }) => id);
    this.#epoch += 1;
    this.#reads.forget();
    this.#stopRetry();
    clearInterval(this.#refresher);
    this.#refresher = undefined;
    devices.authority.invalidateAll();
    this.#events.ending(known);
    devices.forget();
    this.#registeredFor = undefined;
    this.#session = undefined;
  }

  #become(status: 'off' | 'connecting'): void {
    this.#status = status;
    this.#error = null;
    this.#events.changed();
  }

  #currentFor(keyTag: string): () => boolean {
    const epoch = this.#epoch;
    return () =>
      !this.#isDisposed &&
      this.#epoch === epoch &&
      this.#options.router.identity()?.keyTag === keyTag;
  }
}

/** What the router may be told; it counts the first time only. */
function registeredName(name: string): string {
  const printable = name.replace(/[\p{Cc}\p{Cf}]/gu, '').trim();
  return cutText(printable, COMPUTER_NAME_MAX) || APPLICATION_NAME;
}
