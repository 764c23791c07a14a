import { createHmac, randomBytes } from 'node:crypto';
import { sameSecret } from '../../shared/node/same-secret.ts';

/** A word that nobody can guess, not even by measuring how long a wrong one takes to refuse. */
export class Secret {
  readonly word = randomBytes(32).toString('base64url');

  is(guess: string | undefined): boolean {
    return sameSecret(guess ?? '', this.word);
  }

  /** Vouches for a text without giving the word away; short enough for a name in a host. */
  seal(text: string): string {
    return createHmac('sha256', this.word).update(text).digest('hex').slice(0, 32);
  }

  isSeal(guess: string | undefined, text: string): boolean {
    return sameSecret(guess ?? '', this.seal(text));
  }
}
