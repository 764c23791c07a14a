/** The devices of each account: one for every sign-in key that is in force. */
import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import {
  DEVICE_PLATFORMS,
  PEER_DEVICE_ID_PATTERN,
  PRESENCES,
  type Presence,
} from '../../../src/domain/computers/devices.ts';
import { KeptState } from '../../kept-state.ts';
import type { Accounts } from '../accounts.ts';
import { HttpFailure } from '../http-failure.ts';

const DEVICES_MAX = 64;
const TICKET_MS = 60_000;
const STATE_FILE = 'devices.json';

export const nameSchema = z.string().min(1).max(80);

export const registrationSchema = z.object({
  name: nameSchema,
  platform: z.enum(DEVICE_PLATFORMS),
  static_key: z.string().regex(/^[A-Za-z0-9_-]{43}$/),
  hosting: z.boolean(),
});

const deviceSchema = registrationSchema.extend({
  device_id: z.string().regex(PEER_DEVICE_ID_PATTERN),
  created_at: z.number(),
  presence: z.object({ state: z.enum(PRESENCES), at: z.number() }),
});
export type DeviceRecord = z.infer<typeof deviceSchema>;

const stateSchema = z.array(deviceSchema.extend({ keyId: z.string() }));
type KeptDevice = z.infer<typeof stateSchema>[number];

export class AccountDevices {
  /** Hears of every account whose list changed, and of the device that knows it already. */
  onChange: (email: string, by?: string) => void = () => {};
  readonly #accounts: Accounts;
  readonly #kept: KeptState<KeptDevice[]>;
  readonly #tickets = new Map<string, { readonly keyId: string; readonly expiresAt: number }>();

  /** Without a folder nothing outlives the process. */
  constructor(folder: string | undefined, accounts: Accounts) {
    this.#accounts = accounts;
    this.#kept = new KeptState(folder ? join(folder, STATE_FILE) : null, stateSchema, []);
  }

  list(email: string): readonly DeviceRecord[] {
    return this.#of(email).map(publicPart);
  }

  /** The device that signed in with the key. */
  deviceOf(keyId: string): DeviceRecord | undefined {
    const device = this.#kept.value.find(each => each.keyId === keyId);
    return device && publicPart(device);
  }

  /** Undefined once its key is no longer in force. */
  accountOf(deviceId: string): string | undefined {
    const device = this.#kept.value.find(each => each.device_id === deviceId);
    return device && this.#accounts.emailOf(device.keyId);
  }

  register(keyId: string, asked: z.infer<typeof registrationSchema>): DeviceRecord {
    const email = this.#accounts.ownerOf(keyId).email;
    let device = this.#kept.value.find(each => each.keyId === keyId);
    if (device) {
      Object.assign(device, { ...asked, name: device.name });
    } else {
      if (this.#of(email).length >= DEVICES_MAX) {
        throw new HttpFailure({ refuse: 409, message: 'The account has too many devices' });
      }
      const presence = { state: 'offline' as const, at: 0 };
      device = { ...asked, device_id: newDeviceId(), created_at: Date.now(), presence, keyId };
      this.#kept.value.push(device);
    }
    this.#changed(email, device.device_id);
    return publicPart(device);
  }

  rename(email: string, deviceId: string, name: string, by?: string): DeviceRecord {
    const device = this.#of(email).find(each => each.device_id === deviceId);
    if (!device) throw new HttpFailure({ refuse: 404, message: 'No such device' });
    device.name = name;
    this.#changed(email, by);
    return publicPart(device);
  }

  setPresence(deviceId: string, state: Presence): DeviceRecord['presence'] {
    const presence = { state, at: Date.now() };
    const device = this.#kept.value.find(each => each.device_id === deviceId);
    if (device) device.presence = presence;
    this.#kept.save();
    return presence;
  }

  /** Lets the device into the relay once, and not for long. */
  ticketFor(keyId: string) {
    const device = this.deviceOf(keyId);
    if (!device) throw new HttpFailure({ refuse: 409, message: 'The device is not registered' });
    const ticket = randomBytes(24).toString('base64url');
    const expiresAt = Date.now() + TICKET_MS;
    this.#tickets.set(ticket, { keyId, expiresAt });
    return { ticket, expires_at: expiresAt, device_id: device.device_id };
  }

  redeem(ticket: string): DeviceRecord | undefined {
    const found = this.#tickets.get(ticket);
    this.#tickets.delete(ticket);
    const isGood = found && found.expiresAt > Date.now() && this.#accounts.emailOf(found.keyId);
    return isGood ? this.deviceOf(found.keyId) : undefined;
  }

  /** Only what is listed counts: devices whose keys were revoked are gone. */
  #of(email: string): readonly KeptDevice[] {
    return this.#kept.value.filter(({ keyId }) => this.#accounts.emailOf(keyId) === email);
  }

  #changed(email: string, by?: string): void {
    this.#kept.save();
    this.onChange(email, by);
  }
}

function publicPart({ keyId: _, ...device }: KeptDevice): DeviceRecord {
  return { ...device };
}

function newDeviceId(): string {
  const letters = 'abcdefghijklmnopqrstuvwxyz234567';
  return Array.from(randomBytes(26), byte => letters[byte % letters.length]).join('');
}
