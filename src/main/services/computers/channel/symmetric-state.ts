/** What both sides of a handshake mix from everything that was said so far. */
import { createHash, createHmac } from 'node:crypto';
import { CipherState } from './cipher-state.ts';

/** Exactly as long as a hash, so that it is the first one itself. */
const PROTOCOL_NAME = 'Noise_IK_25519_ChaChaPoly_SHA256';
const NOTHING = new Uint8Array();

export class SymmetricState {
  #chainingKey: Uint8Array = Buffer.from(PROTOCOL_NAME);
  #hash: Uint8Array = this.#chainingKey;
  #cipher = new CipherState();

  get hash(): Uint8Array {
    return this.#hash;
  }

  mixHash(data: Uint8Array): void {
    this.#hash = sha256(this.#hash, data);
  }

  mixKey(material: Uint8Array): void {
    const [chainingKey, key] = hkdf(this.#chainingKey, material);
    this.#chainingKey = chainingKey;
    this.#cipher = new CipherState(key);
  }

  encryptAndHash(plaintext: Uint8Array): Uint8Array {
    const sealed = this.#cipher.encrypt(this.#hash, plaintext);
    this.mixHash(sealed);
    return sealed;
  }

  decryptAndHash(sealed: Uint8Array): Uint8Array {
    const plaintext = this.#cipher.decrypt(this.#hash, sealed);
    this.mixHash(sealed);
    return plaintext;
  }

  /** The ciphers of what follows: the initiator sends with the first, the responder with the second. */
  split(): readonly [CipherState, CipherState] {
    const [first, second] = hkdf(this.#chainingKey, NOTHING);
    return [new CipherState(first), new CipherState(second)];
  }
}

export function sha256(...pieces: readonly Uint8Array[]): Buffer {
  const hash = createHash('sha256');
  for (const piece of pieces) hash.update(piece);
  return hash.digest();
}

function hkdf(chainingKey: Uint8Array, material: Uint8Array): readonly [Buffer, Buffer] {
  const key = hmac(chainingKey, material);
  const first = hmac(key, Uint8Array.of(1));
  return [first, hmac(key, first, Uint8Array.of(2))];
}

function hmac(key: Uint8Array, ...pieces: readonly Uint8Array[]): Buffer {
  const mac = createHmac('sha256', key);
  for (const piece of pieces) mac.update(piece);
  return mac.digest();
}
