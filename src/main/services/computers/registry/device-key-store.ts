/** The sealed file in which this device keeps its channel key while a sign-in lasts. */
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import type { DevicePlatform } from '../../../../domain/computers/devices.ts';
import { writeFileAtomic } from '../../../../shared/node/atomic-write.ts';
import type { Vault } from '../../account/vault.ts';
import { b64u, fromB64u } from '../channel/base64url.ts';
import { KEY_LENGTH, newSeed, xPublic } from '../channel/key-agreement.ts';

const KEY_FILE = 'remote-control-keys.bin';
const ACCOUNT_MAX = 320;

/** Which sign-in a key was made for. */
interface KeyOwner {
  /** The e-mail address in lower case. */
  readonly account: string;
  readonly routerUrl: string;
  /** Tells sign-ins apart without naming their key. */
  readonly key: string;
}

export interface DeviceKeys extends KeyOwner {
  readonly staticSeed: Uint8Array;
  readonly platform: DevicePlatform;
  /** There is no vault: the key lives until the application ends. */
  readonly ephemeral: boolean;
}

/** The public key, as the account's other devices read it in the router's list. */
export function staticKeyOf({ staticSeed }: Pick<DeviceKeys, 'staticSeed'>): string {
  return b64u(xPublic(staticSeed));
}

const recordSchema = z.strictObject({
  v: z.literal(2),
  static: z.string().transform(text => fromB64u(text, KEY_LENGTH)),
  account: z.string().min(1).max(ACCOUNT_MAX),
  routerUrl: z.url(),
  key: z.string().regex(/^[0-9a-f]{32}$/),
});

export interface DeviceKeyStoreOptions {
  /** The profile's. */
  readonly folder: string;
  readonly vault: Vault;
  readonly platform: DevicePlatform;
}

export class DeviceKeyStore {
  readonly #folder: string;
  readonly #path: string;
  readonly #vault: Vault;
  readonly #platform: DevicePlatform;

  constructor({ folder, vault, platform }: DeviceKeyStoreOptions) {
    this.#folder = folder;
    this.#path = join(folder, KEY_FILE);
    this.#vault = vault;
    this.#platform = platform;
  }

  /** A key that can't be read counts as none: a new one takes its place. */
  async load(): Promise<DeviceKeys | undefined> {
    try {
      const sealed = await readFile(this.#path);
      if (!(await this.#vault.isAvailable())) return undefined;
      const record = recordSchema.parse(JSON.parse(await this.#vault.decrypt(sealed)));
      const { static: staticSeed, account, routerUrl, key } = record;
      return { staticSeed, account, routerUrl, key, platform: this.#platform, ephemeral: false };
    } catch {
      return undefined;
    }
  }

  /** Takes the place of any earlier key. */
  async create(account: string, routerUrl: string, key: string): Promise<DeviceKeys> {
    const staticSeed = newSeed();
    const owner = { account: account.toLowerCase(), routerUrl, key };
    const ephemeral = !(await this.#vault.isAvailable());
    if (ephemeral) {
      await this.forget();
    } else {
      const record = { v: 2, static: b64u(staticSeed), ...owner };
      const sealed = await this.#vault.encrypt(JSON.stringify(record));
      await mkdir(this.#folder, { recursive: true, mode: 0o700 });
      await writeFileAtomic(this.#path, sealed);
    }
    return { staticSeed, ...owner, platform: this.#platform, ephemeral };
  }

  async forget(): Promise<void> {
    await rm(this.#path, { force: true }).catch(() => {});
  }
}
