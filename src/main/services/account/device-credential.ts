/** The sign-in that this computer holds: a router key, and whose it is. */
import type { AccountUser } from '../../../domain/account/auth-state.ts';
import { isRouterKey } from '../../../domain/account/router-records.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';

/** A key that was issued to this computer. */
export interface IssuedCredential {
  /** The router that issued the key; no other ever gets it. */
  readonly routerUrl: string;
  readonly key: string;
  /** The router's own id of the key. */
  readonly keyId: string;
  readonly user: AccountUser;
}

export interface DeviceCredential extends IssuedCredential {
  /** What the user is shown of the key. */
  readonly keyLabel: string;
}

/** Enough of a key to tell it from others, and too little to use it. */
function maskKey(key: string): string {
  return `${key.slice(0, 5)}…${key.slice(-4)}`;
}

export function keyLabel(key: string, name: string): string {
  return `${maskKey(key)} · ${name}`;
}

/** Fails for what no enrolment of ours hands over, before anything is asked of its router. */
export function assertEnrollment({ routerUrl, key, keyId, user }: IssuedCredential): void {
  const { protocol, username, password, search, hash } = new URL(routerUrl);
  const isPlainAddress = protocol === 'https:' && username + password + search + hash === '';
  const isIssued = isRouterKey(key) && /^[0-9a-f-]{36}$/.test(keyId) && user.email.trim() !== '';
  if (!isPlainAddress || !isIssued) throw invalidEnrollment();
}

export function invalidEnrollment(): VerdalError {
  return new VerdalError('remote-router-invalid-enrollment');
}
