/** How accounts, and the servers enrolled for them, are told apart on this computer. */
import { hash } from 'node:crypto';

/** Account profile ids name folders, so they never hold anything else. */
const PROFILE_ID_LENGTH = 24;
const BINDING_KEY = /^(.+):([0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12})$/is;

export interface ServerBinding {
  /** The account, as `accountBindingIdentity` writes it. */
  readonly identity: string;
  readonly serverId: string;
}

/** The same account gives the same texts, however its address and e-mail were typed. */
function normalizedAccount(routerUrl: string, email: string) {
  return { routerUrl: routerUrl.replace(/\/+$/, ''), email: email.trim().toLowerCase() };
}

export function accountBindingIdentity(routerUrl: string, email: string): string {
  const account = normalizedAccount(routerUrl, email);
  return `${account.routerUrl}:${account.email}`;
}

export function accountProfileId(routerUrl: string, email: string): string {
  const account = normalizedAccount(routerUrl.trim(), email);
  return hash('sha256', `${account.routerUrl}\0${account.email}`).slice(0, PROFILE_ID_LENGTH);
}

export function serverBindingKey(identity: string, serverId: string): string {
  return `${identity}:${serverId}`;
}

/** Null for a text that is no binding key. */
export function parseServerBindingKey(key: string): ServerBinding | null {
  const [, identity, serverId] = BINDING_KEY.exec(key) ?? [];
  return identity && serverId ? { identity, serverId } : null;
}

/** The profile id of a binding's account; null when the identity names no account. */
export function boundProfileId({ identity }: ServerBinding): string | null {
  const end = identity.lastIndexOf(':');
  return end > 0 ? accountProfileId(identity.slice(0, end), identity.slice(end + 1)) : null;
}
