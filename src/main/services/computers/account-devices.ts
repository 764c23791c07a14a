/** The devices of the account, as the router last listed them, and where they were last heard. */
import type { DevicePresence, PeerDevice } from '../../../domain/computers/devices.ts';
import { OperationEpochs } from '../../../shared/operation-epochs.ts';
import type { DeviceList } from './registry/registry-records.ts';

/** What a new list means for those who talk to the devices of the old one. */
export interface DeviceChanges {
  /** They left the account, or hold another key: nobody here knows them any more. */
  readonly gone: readonly string[];
  /** They can't be driven any more, and may still drive this one. */
  readonly undrivable: readonly string[];
}

export class AccountDevices {
  /** Cancels what waits for a device that has become another, or none. */
  readonly authority = new OperationEpochs('remote-control-peer-unknown');
  readonly #devices = new Map<string, PeerDevice>();
  readonly #presence = new Map<string, DevicePresence>();
  #self: string | null = null;
  #readAt = 0;

  /** The id of this very device; null until it is registered. */
  get self(): string | null {
    return this.#self;
  }

  /** When the router was last asked; 0 for never. */
  get readAt(): number {
    return this.#readAt;
  }

  get all(): readonly PeerDevice[] {
    return [...this.#devices.values()];
  }

  get(deviceId: string): PeerDevice | undefined {
    return this.#devices.get(deviceId);
  }

  /** The router's answer to a registration. */
  beSelf(device: PeerDevice): void {
    this.#self = device.id;
    this.#devices.set(device.id, device);
  }

  rename(deviceId: string, name: string): void {
    const device = this.#devices.get(deviceId);
    if (device) this.#devices.set(deviceId, { ...device, name });
  }

  replace(devices: DeviceList['devices'], self: string, now: number): DeviceChanges {
    const earlier = this.all.filter(({ id }) => id !== self);
    const wasDrivable = new Set(
      earlier.filter(({ id }) => this.isDrivable(id)).map(({ id }) => id),
    );
    this.#devices.clear();
    for (const device of devices) this.#devices.set(device.id, device);
    this.#self = self;
    this.#readAt = now;
    for (const { id, presence } of devices) {
      if (id !== self && presence.at > (this.#presence.get(id)?.at ?? 0)) {
        this.#presence.set(id, presence);
      }
    }
    const isGone = ({ id, staticKey }: PeerDevice) => this.get(id)?.staticKey !== staticKey;
    const gone = earlier.filter(isGone).map(({ id }) => id);
    const undrivable = earlier
      .filter(
        device => !isGone(device) && wasDrivable.has(device.id) && !this.isDrivable(device.id),
      )
      .map(({ id }) => id);
    for (const id of [...gone, ...undrivable]) this.authority.advance(id);
    return { gone, undrivable };
  }

  /** Whether this computer may drive that device. */
  isDrivable(deviceId: string): boolean {
    const device = this.#devices.get(deviceId);
    return deviceId !== this.#self && device?.hosting === true && device.platform !== 'web';
  }

  presence(deviceId: string): DevicePresence | undefined {
    return this.#presence.get(deviceId);
  }

  heard(deviceId: string, presence: DevicePresence): void {
    this.#presence.set(deviceId, presence);
  }

  /** The relay tells of all that it knows. */
  heardAll(presences: Readonly<Record<string, DevicePresence>>): void {
    this.#presence.clear();
    for (const [id, presence] of Object.entries(presences)) this.#presence.set(id, presence);
  }

  /** The sign-in has ended, and with it whatever waited for one of its devices. */
  forget(): void {
    this.authority.invalidateAll();
    this.#devices.clear();
    this.#presence.clear();
    this.#self = null;
    this.#readAt = 0;
  }
}
