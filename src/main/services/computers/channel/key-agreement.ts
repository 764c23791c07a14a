/** X25519 with plain bytes as keys. The runtime wants them wrapped as RFC 8410 says. */
import { createPrivateKey, createPublicKey, diffieHellman, randomBytes } from 'node:crypto';

export const KEY_LENGTH = 32;

const PRIVATE_WRAPPING = Buffer.from('302e020100300506032b656e04220420', 'hex');
const PUBLIC_WRAPPING = Buffer.from('302a300506032b656e032100', 'hex');

/** A private key. */
export function newSeed(): Buffer {
  return randomBytes(KEY_LENGTH);
}

export function xPublic(seed: Uint8Array): Buffer {
  const key = createPublicKey(privateKey(seed));
  return key.export({ format: 'der', type: 'spki' }).subarray(-KEY_LENGTH);
}

/** The secret that both sides get. A public key that would give everybody the same one is refused. */
export function xDh(seed: Uint8Array, peerPublic: Uint8Array): Buffer {
  const keys = { privateKey: privateKey(seed), publicKey: publicKey(peerPublic) };
  let secret: Buffer;
  try {
    secret = diffieHellman(keys);
  } catch (cause) {
    throw new Error('remote-control-key-invalid', { cause });
  }
  if (secret.every(byte => byte === 0)) throw new Error('remote-control-key-invalid');
  return secret;
}

function privateKey(seed: Uint8Array) {
  return createPrivateKey({ key: wrapped(PRIVATE_WRAPPING, seed), format: 'der', type: 'pkcs8' });
}

function publicKey(value: Uint8Array) {
  return createPublicKey({ key: wrapped(PUBLIC_WRAPPING, value), format: 'der', type: 'spki' });
}

function wrapped(wrapping: Buffer, key: Uint8Array): Buffer {
  if (key.length !== KEY_LENGTH) throw new Error('remote-control-key-invalid');
  return Buffer.concat([wrapping, key]);
}
