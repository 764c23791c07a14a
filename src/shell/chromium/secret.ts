import { randomBytes, timingSafeEqual } from 'node:crypto';

/** A word that nobody can guess, not even by measuring how long a wrong one takes to refuse. */
export class Secret {
  readonly word = randomBytes(32).toString('base64url');
  readonly #bytes = Buffer.from(this.word);

  is(guess: string | undefined): boolean {
    const bytes = Buffer.from(guess ?? '');
    return bytes.length === this.#bytes.length && timingSafeEqual(bytes, this.#bytes);
  }
}
