/** The sign-in that this computer holds: a router key, and whose it is. */
import type { AccountUser } from '../../../domain/auth-state.ts';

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
export function maskKey(key: string): string {
  return `${key.slice(0, 5)}…${key.slice(-4)}`;
}

export function keyLabel(key: string, name: string): string {
  return `${maskKey(key)} · ${name}`;
}
