import { forgetSecret, rememberSecret } from '../../log/secrets.ts';

/** The secrets that one connector service has masked, in logs and in what tools answer. */
export class KnownSecrets {
  readonly #secrets = new Set<string>();

  add(...secrets: readonly (string | undefined)[]): void {
    for (const secret of secrets) {
      if (!secret) continue;
      this.#secrets.add(secret);
      rememberSecret(secret, this);
    }
  }

  forget(secret: string | undefined): void {
    if (secret && this.#secrets.delete(secret)) forgetSecret(secret, this);
  }

  forgetAll(): void {
    for (const secret of this.#secrets) this.forget(secret);
  }
}
