/** Time-based one-time passwords, as authenticator apps show them (RFC 6238 with HMAC-SHA-1). */
import { createHmac, randomBytes } from 'node:crypto';
import {
  APPROVAL_CODE_LENGTH,
  APPROVAL_CODE_PATTERN,
} from '../../../../domain/computers/limits.ts';
import { sameSecret } from '../../../../shared/node/same-secret.ts';

const TOTP_STEP_MS = 30_000;
/** Clocks may differ by so many steps. */
const WINDOW = 1;
const SECRET_BYTES = 20;
const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';
const BITS_PER_LETTER = 5;

/** In base32, as a user may have to type it. */
export function newTotpSecret(): string {
  const bits = Array.from(randomBytes(SECRET_BYTES), byte => byte.toString(2).padStart(8, '0'));
  const groups = bits.join('').match(/.{5}/g) ?? [];
  return groups.map(group => LETTERS[Number.parseInt(group, 2)]).join('');
}

/** The step whose code it is. Steps up to `lastStep` were used or are past, and count no more. */
export function verifyTotp(
  secret: string,
  code: string,
  now: number,
  lastStep: number,
): number | undefined {
  if (!APPROVAL_CODE_PATTERN.test(code)) return undefined;
  const key = fromBase32(secret);
  const current = Math.floor(now / TOTP_STEP_MS);
  for (let step = current - WINDOW; step <= current + WINDOW; step += 1) {
    if (step > lastStep && sameSecret(code, codeOf(key, step))) return step;
  }
  return undefined;
}

function codeOf(key: Buffer, step: number): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(step));
  const digest = createHmac('sha1', key).update(counter).digest();
  const offset = digest.readUInt8(digest.length - 1) & 0xf;
  const number = digest.readUInt32BE(offset) & 0x7fffffff;
  return String(number % 10 ** APPROVAL_CODE_LENGTH).padStart(APPROVAL_CODE_LENGTH, '0');
}

function fromBase32(text: string): Buffer {
  const letters = [...text.replace(/=+$/, '').toUpperCase()];
  const bits = letters.map(letter => {
    const value = LETTERS.indexOf(letter);
    if (value < 0) throw new Error('totp-secret-invalid');
    return value.toString(2).padStart(BITS_PER_LETTER, '0');
  });
  const bytes = bits.join('').match(/.{8}/g) ?? [];
  return Buffer.from(bytes.map(byte => Number.parseInt(byte, 2)));
}
