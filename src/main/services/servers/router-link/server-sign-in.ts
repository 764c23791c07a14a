import type { AuthState } from '../../../../domain/account/auth-state.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { AuthService, type AuthServiceOptions } from '../../account/auth-service.ts';
import { isRefusedKey } from '../../account/key-revocation.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';

export const REVOKE_AGAIN = 'remote-router-revoke-retry-required';

/** The router key of one server, as this computer keeps it. */
export class ServerSignIn {
  readonly auth: AuthService;
  /** Settles when the stored key is there, or known to be none. */
  readonly ready: Promise<unknown>;
  readonly #clientFor: AuthServiceOptions['clientFor'];
  readonly #stopFollowing: () => void;
  /** The user has just allowed the key, and the server hasn't got it yet. */
  #isFresh = false;
  #masked: string | undefined;

  constructor(options: AuthServiceOptions, follow: (state: AuthState) => void) {
    this.#clientFor = options.clientFor;
    this.auth = new AuthService(options);
    this.#stopFollowing = this.auth.subscribe(follow);
    this.ready = this.auth.restore();
  }

  /** Whoever reads the key has it masked in every log line. */
  key(): string | undefined {
    const key = this.auth.key();
    if (key !== undefined && key !== this.#masked) {
      this.#letGo();
      rememberSecret(key, this);
      this.#masked = key;
    }
    return key;
  }

  /** Asks the user in the browser for a key. */
  async ask(routerUrl: string): Promise<void> {
    const state = await this.auth.signIn(routerUrl);
    this.#isFresh = this.key() !== undefined;
    if (state.kind === 'signed-in' && this.#isFresh) return;
    const isUnkept = this.#isFresh || ('failure' in state && state.failure === 'keyring');
    throw new VerdalError(
      isUnkept ? 'remote-router-credential-storage-failed' : 'remote-router-sign-in-incomplete',
    );
  }

  handedOver(): void {
    this.#isFresh = false;
  }

  /** Ends a question that still stands in the browser; a key that was issued is kept. */
  cancel(): void {
    this.auth.cancelSignIn({ preserveIssued: true });
  }

  async isRevoked(key = this.key() ?? ''): Promise<boolean> {
    try {
      return (await this.#client.key(key)).disabled;
    } catch (error) {
      if (isRefusedKey(error)) return true;
      throw error;
    }
  }

  /** Ends the key for all who use it. */
  async revoke(): Promise<void> {
    const key = this.key();
    if (key === undefined) return;
    try {
      await this.#client.revokeKey(key);
    } catch (error) {
      if (!isRefusedKey(error)) throw new VerdalError(REVOKE_AGAIN, undefined, { cause: error });
    }
    await this.expire();
  }

  /** The key is another account's. Unless it is fresh it may be the server's own, which others share. */
  async drop(): Promise<void> {
    // One that the keyring hasn't given stays where it is.
    if (this.key() === undefined) return;
    if (this.#isFresh) await this.revoke();
    else await this.detach();
  }

  /** The router accepts the key no more. */
  async expire(): Promise<void> {
    await this.auth.expire('revoked');
    this.#letGo();
  }

  /** Forgets the key here; it stays good. */
  async detach(): Promise<void> {
    await this.auth.detachCredential();
    this.#letGo();
  }

  async close(): Promise<void> {
    this.#stopFollowing();
    await this.auth.close();
    this.#letGo();
  }

  get #client() {
    return this.#clientFor(this.auth.routerUrl());
  }

  #letGo(): void {
    if (this.#masked !== undefined) forgetSecret(this.#masked, this);
    this.#masked = undefined;
    this.#isFresh = false;
  }
}
