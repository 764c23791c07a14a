/** Codes that the sign-in page hands to a device, each good for one exchange with its PKCE verifier. */
import { hash, randomBytes } from 'node:crypto';
import type { AccountUser } from '../../src/domain/account/auth-state.ts';
import { HttpFailure } from './http-failure.ts';

const CODE_LIFE = 5 * 60_000;

export interface DeviceGrant {
  readonly user: AccountUser;
  readonly device: string;
  readonly challenge: string;
}

export class DeviceSignIns {
  readonly #grants = new Map<string, DeviceGrant & { readonly until: number }>();

  allow(grant: DeviceGrant): string {
    const code = randomBytes(24).toString('base64url');
    this.#grants.set(code, { ...grant, until: Date.now() + CODE_LIFE });
    return code;
  }

  exchange(code: string, verifier: string): DeviceGrant {
    const grant = this.#grants.get(code);
    // A code that somebody tried is used up, whatever came of it.
    this.#grants.delete(code);
    const challenge = hash('sha256', verifier, 'base64url');
    if (!grant || grant.until < Date.now() || grant.challenge !== challenge) {
      throw new HttpFailure({ refuse: 400, message: 'Invalid or expired sign-in code' });
    }
    return grant;
  }
}
