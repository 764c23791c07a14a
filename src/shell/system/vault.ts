/** Seals texts with a key that only the user's keyring holds, so that copied files tell nothing. */
import {
  createCipheriv,
  createDecipheriv,
  createSecretKey,
  type KeyObject,
  randomBytes,
} from 'node:crypto';
import { InFlight } from '../../shared/single-flight.ts';
import type { Secrets } from '../shell.ts';
import type { SecretKeeper } from './keyring.ts';

const ALGORITHM = 'aes-256-gcm';
const KEY_BYTES = 32;
/** A sealed text is the version, the nonce, the tag, and what was encrypted. */
const VERSION = 1;
const NONCE_END = 1 + 12;
const TAG_END = NONCE_END + 16;

export class Vault implements Secrets {
  readonly #keyring: SecretKeeper;
  /** Callers at the same time share one question to the user, and one new key. */
  readonly #asking = new InFlight<KeyObject | undefined, 'read' | 'make'>();
  #key: KeyObject | undefined;

  constructor(keyring: SecretKeeper) {
    this.#keyring = keyring;
  }

  /** A keyring without the key counts: `encrypt` makes one. */
  async isAvailable(): Promise<boolean> {
    return this.#storedKey().then(
      () => true,
      () => false,
    );
  }

  /** Nothing is ever kept as plain text here; this tells that a desktop offers no more than that. */
  async plaintext(): Promise<boolean> {
    return !this.#key && !(await this.#keyring.isThere());
  }

  async encrypt(text: string): Promise<Uint8Array> {
    const key = (await this.#storedKey()) ?? (await this.#asking.run('make', () => this.#make()));
    if (!key) throw new Error('the keyring does not keep a new key');
    const nonce = randomBytes(NONCE_END - 1);
    const cipher = createCipheriv(ALGORITHM, key, nonce);
    const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([Uint8Array.of(VERSION), nonce, cipher.getAuthTag(), encrypted]);
  }

  /** Never makes a key: what an earlier one has sealed would look damaged from then on. */
  async decrypt(sealed: Uint8Array): Promise<string> {
    if (sealed[0] !== VERSION || sealed.length < TAG_END) throw new Error('this is no sealed text');
    const key = await this.#storedKey();
    if (!key) throw new Error('the keyring no longer has the key of this text');
    const decipher = createDecipheriv(ALGORITHM, key, sealed.subarray(1, NONCE_END));
    decipher.setAuthTag(sealed.subarray(NONCE_END, TAG_END));
    const text = decipher.update(sealed.subarray(TAG_END));
    try {
      return Buffer.concat([text, decipher.final()]).toString('utf8');
    } catch (cause) {
      throw new Error('the text is damaged, or was sealed with another key', { cause });
    }
  }

  /** Undefined when an open keyring has none; fails when the keyring is locked or not there. */
  async #storedKey(): Promise<KeyObject | undefined> {
    return this.#key ?? this.#asking.run('read', () => this.#read());
  }

  async #read(): Promise<KeyObject | undefined> {
    const answer = await this.#keyring.read();
    if (answer.state === 'missing') return undefined;
    if (answer.state === 'locked') throw new Error('the keyring stays locked');
    const bytes = Buffer.from(answer.secret, 'base64');
    if (bytes.length !== KEY_BYTES) throw new Error('the keyring holds something else than a key');
    this.#key = createSecretKey(bytes);
    return this.#key;
  }

  /** Only what the keyring gives back can be opened again after the next start. */
  async #make(): Promise<KeyObject | undefined> {
    // Another caller may have made it since this one found none.
    if (this.#key) return this.#key;
    await this.#keyring.write(randomBytes(KEY_BYTES).toString('base64'));
    return this.#read();
  }
}
