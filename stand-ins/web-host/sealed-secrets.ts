/** Seals what the core keeps with a key of its own, in the place of a desktop's keyring. */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { writeFileAtomicSync } from '../../src/shared/node/atomic-write.ts';
import { tolerateMissing } from '../../src/shared/node/file-errors.ts';
import type { Secrets } from '../../src/shell/shell.ts';

const CIPHER = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export function sealedSecrets(keyFile: string): Secrets {
  const key = keptKey(keyFile);
  return {
    isAvailable: async () => true,
    plaintext: async () => false,
    async encrypt(text) {
      const nonce = randomBytes(NONCE_BYTES);
      const cipher = createCipheriv(CIPHER, key, nonce);
      const sealed = Buffer.concat([cipher.update(text), cipher.final()]);
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]);
    },
    async decrypt(sealed) {
      const nonce = sealed.subarray(0, NONCE_BYTES);
      const opener = createDecipheriv(CIPHER, key, nonce);
      opener.setAuthTag(sealed.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
      const text = sealed.subarray(NONCE_BYTES + TAG_BYTES);
      return Buffer.concat([opener.update(text), opener.final()]).toString();
    },
  };
}

function keptKey(file: string): Buffer {
  try {
    return readFileSync(file);
  } catch (error) {
    tolerateMissing(error);
    const made = randomBytes(32);
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    writeFileAtomicSync(file, made);
    return made;
  }
}
