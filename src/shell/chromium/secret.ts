import { randomBytes } from 'node:crypto';
import { sameSecret } from '../../shared/node/same-secret.ts';

/** A word that nobody can guess, not even by measuring how long a wrong one takes to refuse. */
export class Secret {
  readonly word = randomBytes(32).toString('base64url');

  is(guess: string | undefined): boolean {
    return sameSecret(guess ?? '', this.word);
  }
}
