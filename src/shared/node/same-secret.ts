import { hash, timingSafeEqual } from 'node:crypto';

/** Takes the same time whatever was given, so that nobody can guess a secret piece by piece. */
export function sameSecret(given: string, expected: string): boolean {
  // Digests have one length, whatever that of the texts.
  return timingSafeEqual(digestOf(given), digestOf(expected));
}

function digestOf(text: string): Buffer {
  return hash('sha256', text, 'buffer');
}
