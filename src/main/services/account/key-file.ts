/** The sealed file in which this computer keeps its sign-in from one start to the next. */
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { isRouterKey } from '../../../domain/account/router-records.ts';
import { removeUnfinishedWrites, writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { codeOf, tolerateMissing } from '../../../shared/node/file-errors.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { isRecord, messageOf } from '../../../shared/unknown-values.ts';
import type { DeviceCredential } from './device-credential.ts';
import { type Vault, VaultUnavailableError } from './vault.ts';

export const CRED_FILE = 'device-key.bin';

export interface KeyFileOptions {
  readonly folder: string;
  readonly vault: Vault;
  readonly log: (line: string) => void;
}

export class KeyFile {
  readonly #folder: string;
  readonly #path: string;
  readonly #vault: Vault;
  readonly #log: (line: string) => void;
  /** Only for the file itself: a locked keyring must never keep a key from being removed. */
  readonly #access = new SerialQueue<'credential'>();

  constructor({ folder, vault, log }: KeyFileOptions) {
    this.#folder = folder;
    this.#path = join(folder, CRED_FILE);
    this.#vault = vault;
    this.#log = log;
  }

  /** A key that can't be read counts as none; its file stays, the keyring may open another time. */
  async load(): Promise<DeviceCredential | undefined> {
    try {
      const sealed = await atStage('read', () =>
        this.#access.run('credential', () => this.#read()),
      );
      if (!sealed) return undefined;
      if (!(await this.#vault.isAvailable())) throw new Error('secure storage unavailable');
      const text = await atStage('decrypt', () => this.#vault.decrypt(sealed));
      return credentialIn(await atStage('parse', () => JSON.parse(text)));
    } catch (error) {
      this.#log(`stored key unreadable: ${messageOf(error)}`);
      return undefined;
    }
  }

  /**
   * `assertWanted` is asked before every step, last when the file is about to take its place. `use`
   * runs at the moment from which the file stands; when it fails, the file is gone again.
   */
  async save(
    credential: DeviceCredential,
    assertWanted: () => void,
    use: () => void,
  ): Promise<void> {
    assertWanted();
    if (!(await this.#vault.isAvailable())) {
      const reason = await this.#vault.unavailableReason?.();
      throw new VaultUnavailableError(reason ?? 'secure storage unavailable');
    }
    const sealed = await this.#vault.encrypt(JSON.stringify(credential));
    await this.#access.run('credential', async () => {
      assertWanted();
      await mkdir(this.#folder, { recursive: true, mode: 0o700 });
      assertWanted();
      await writeFileAtomic(this.#path, sealed, {
        syncDirectory: false,
        beforeRename: assertWanted,
      });
      try {
        assertWanted();
        use();
      } catch (error) {
        await this.#delete();
        throw error;
      }
    });
  }

  async remove(): Promise<void> {
    await this.#access.run('credential', () => this.#delete());
  }

  async #read(): Promise<Uint8Array | null> {
    // A sign-in that was killed while it wrote has left a good key that nobody would ever remove.
    await this.#removing(removeUnfinishedWrites(this.#path));
    return readFile(this.#path).catch(tolerateMissing);
  }

  async #delete(): Promise<void> {
    await this.#removing(rm(this.#path, { force: true }));
  }

  async #removing(removal: Promise<void>): Promise<void> {
    try {
      await removal;
    } catch (error) {
      this.#log(`local key removal failed: ${messageOf(error)}`);
    }
  }
}

/** Names the failure by its kind alone: the message of a parser quotes what it was given. */
async function atStage<T>(stage: string, step: () => T | Promise<T>): Promise<T> {
  try {
    return await step();
  } catch (error) {
    throw new Error(`${stage} failed (${kindOf(error)})`);
  }
}

function kindOf(error: unknown): string {
  const code = codeOf(error);
  if (typeof code === 'string') return code;
  return error instanceof Error ? error.constructor.name : typeof error;
}

function credentialIn(value: unknown): DeviceCredential {
  if (!isRecord(value) || !isRouterKey(value.key) || typeof value.routerUrl !== 'string') {
    throw new Error('unexpected shape');
  }
  const user = isRecord(value.user) ? value.user : {};
  return {
    routerUrl: value.routerUrl,
    key: value.key,
    keyId: textOf(value.keyId),
    keyLabel: textOf(value.keyLabel),
    user: { name: textOf(user.name), email: textOf(user.email) },
  };
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
