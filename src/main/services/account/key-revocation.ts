/** Makes the router forget the keys that this computer no longer uses, or never did. */
import { messageOf } from '../../../shared/unknown-values.ts';
import type { RouterClient } from '../router/router-client.ts';
import { RouterError } from '../router/router-error.ts';
import type { DeviceCredential } from './device-credential.ts';

export interface KeyRevocationOptions {
  readonly clientFor: (routerUrl: string) => RouterClient;
  readonly log: (line: string) => void;
}

/** Nothing here fails: the log tells. */
export class KeyRevocation {
  readonly #options: KeyRevocationOptions;
  /** By themselves: keys that never came into use and are still good. */
  readonly #abandoned = new Map<string, DeviceCredential>();

  constructor(options: KeyRevocationOptions) {
    this.#options = options;
  }

  async revokeUsed(credential: DeviceCredential): Promise<void> {
    await this.#revoke(credential, 'key revoke failed');
  }

  /** Whatever ends a sign-in before `keep` revokes its key with the abandoned ones. */
  expectUse(credential: DeviceCredential): void {
    this.#abandoned.set(credential.key, credential);
  }

  keep({ key }: DeviceCredential): void {
    this.#abandoned.delete(key);
  }

  /** What can't be revoked now is tried again with the abandoned ones. */
  async revokeUnused(credential: DeviceCredential): Promise<void> {
    this.expectUse(credential);
    const revoked = await this.#revoke(credential, 'abandoned sign-in key revoke failed');
    if (revoked) this.#abandoned.delete(credential.key);
  }

  async revokeAbandoned(): Promise<void> {
    for (const credential of [...this.#abandoned.values()]) await this.revokeUnused(credential);
  }

  async #revoke({ routerUrl, key }: DeviceCredential, complaint: string): Promise<boolean> {
    try {
      await this.#options.clientFor(routerUrl).revokeKey(key);
      return true;
    } catch (error) {
      // The router has forgotten it already.
      if (isRefusedKey(error)) return true;
      this.#options.log(`${complaint}: ${messageOf(error)}`);
      return false;
    }
  }
}

export function isRefusedKey(error: unknown): boolean {
  return error instanceof RouterError && error.kind === 'unauthenticated';
}
