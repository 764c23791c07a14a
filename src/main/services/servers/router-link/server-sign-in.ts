import type { AuthState } from '../../../../domain/account/auth-state.ts';
import { AuthService, type AuthServiceOptions } from '../../account/auth-service.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';

/** The router key of one server, as this computer keeps it. */
export class ServerSignIn {
  readonly auth: AuthService;
  /** Settles when the stored key is there, or known to be none. */
  readonly ready: Promise<unknown>;
  readonly #stopFollowing: () => void;
  #masked: string | undefined;

  constructor(options: AuthServiceOptions, follow: (state: AuthState) => void) {
    this.auth = new AuthService(options);
    this.#stopFollowing = this.auth.subscribe(follow);
    this.ready = this.auth.restore();
  }

  /** Whoever reads the key has it masked in every log line. */
  key(): string | undefined {
    const key = this.auth.key();
    if (key !== undefined && key !== this.#masked) {
      this.#unmask();
      rememberSecret(key, this);
      this.#masked = key;
    }
    return key;
  }

  /** Ends a question that still stands in the browser; a key that was issued is kept. */
  cancel(): void {
    this.auth.cancelSignIn({ preserveIssued: true });
  }

  /** The router accepts the key no more. */
  async expire(): Promise<void> {
    await this.auth.expire('revoked');
    this.#unmask();
  }

  /** Forgets the key here; it stays good. */
  async detach(): Promise<void> {
    await this.auth.detachCredential();
    this.#unmask();
  }

  async close(): Promise<void> {
    this.#stopFollowing();
    await this.auth.close();
    this.#unmask();
  }

  #unmask(): void {
    if (this.#masked !== undefined) forgetSecret(this.#masked, this);
    this.#masked = undefined;
  }
}
