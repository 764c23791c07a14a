/** The tokens with which engines may use the bridge: at most one for each session key. */
import { randomBytes } from 'node:crypto';
import { sameSecret } from '../../../shared/node/same-secret.ts';
import { forgetSecret, rememberSecret } from '../log/secrets.ts';

const TOKEN_BYTES = 32;

const SHOWN = 6;

export class BridgeTokens {
  readonly #tokens = new Map<string, string>();

  get(sessionKey: string): string | undefined {
    return this.#tokens.get(sessionKey);
  }

  issue(sessionKey: string): string {
    const token = randomBytes(TOKEN_BYTES).toString('base64url');
    rememberSecret(token);
    this.#tokens.set(sessionKey, token);
    return token;
  }

  revoke(sessionKey: string): void {
    const token = this.#tokens.get(sessionKey);
    if (token === undefined) return;
    this.#tokens.delete(sessionKey);
    forgetSecret(token);
  }

  revokeAll(): void {
    for (const sessionKey of this.#tokens.keys()) this.revoke(sessionKey);
  }

  /** The key that the token was issued for; the answer takes as long whichever it is. */
  sessionKeyOf(presented: string): string | null {
    const [match] = [...this.#tokens].filter(([, token]) => sameSecret(presented, token));
    return match?.[0] ?? null;
  }
}

/** Enough of a token or an id to follow it through the log, and too little to use it. */
export function masked(secret: string | undefined): string {
  return secret ? `${secret.slice(0, SHOWN)}…` : '(none)';
}
