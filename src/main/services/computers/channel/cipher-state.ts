/** Seals and opens messages in order: each takes the next number as its nonce. */
import { createCipheriv, createDecipheriv } from 'node:crypto';

const ALGORITHM = 'chacha20-poly1305';
const NONCE_LENGTH = 12;
const COUNTER_OFFSET = 4;
/** The last number is never used. */
const COUNTER_END = 2n ** 64n - 1n;
const TAG_LENGTH = 16;
const TAG = { authTagLength: TAG_LENGTH };

export class CipherState {
  readonly #key: Uint8Array | undefined;
  #counter: bigint;

  /** Without a key every text passes as it is. */
  constructor(key?: Uint8Array, counter = 0n) {
    this.#key = key;
    this.#counter = counter;
  }

  get hasKey(): boolean {
    return this.#key !== undefined;
  }

  encrypt(associated: Uint8Array, plaintext: Uint8Array): Uint8Array {
    if (!this.#key) return plaintext;
    const cipher = createCipheriv(ALGORITHM, this.#key, this.#nonce(), TAG);
    cipher.setAAD(associated, { plaintextLength: plaintext.length });
    const sealed = [cipher.update(plaintext), cipher.final(), cipher.getAuthTag()];
    this.#counter += 1n;
    return Buffer.concat(sealed);
  }

  /** What doesn't open uses up no number. */
  decrypt(associated: Uint8Array, sealed: Uint8Array): Uint8Array {
    if (!this.#key) return sealed;
    const length = sealed.length - TAG_LENGTH;
    if (length < 0) throw new Error('remote-control-decrypt-failed');
    const decipher = createDecipheriv(ALGORITHM, this.#key, this.#nonce(), TAG);
    decipher.setAAD(associated, { plaintextLength: length });
    decipher.setAuthTag(sealed.subarray(length));
    const plaintext = decipher.update(sealed.subarray(0, length));
    try {
      decipher.final();
    } catch (cause) {
      throw new Error('remote-control-decrypt-failed', { cause });
    }
    this.#counter += 1n;
    return plaintext;
  }

  #nonce(): Uint8Array {
    if (this.#counter >= COUNTER_END) throw new Error('remote-control-nonce-exhausted');
    const nonce = Buffer.alloc(NONCE_LENGTH);
    nonce.writeBigUInt64LE(this.#counter, COUNTER_OFFSET);
    return nonce;
  }
}
