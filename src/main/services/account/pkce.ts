/** Proof Key for Code Exchange: only whoever began a sign-in can finish it (RFC 7636, method S256). */
import { hash, randomBytes } from 'node:crypto';

/** Base64 that an address can carry as it is. */
function base64url(bytes: Uint8Array): string {
  return Buffer.from(bytes).toString('base64url');
}

/** An unguessable text made of so many random bytes. */
export function randomText(bytes: number): string {
  return base64url(randomBytes(bytes));
}

export function pkceChallenge(verifier: string): string {
  return base64url(hash('sha256', verifier, 'buffer'));
}
