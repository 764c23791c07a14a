/** Which addresses of servers are accepted: no password ever travels in the clear. */
import { isSafeTransport } from '../../shared/loopback.ts';
import { withoutTrailing } from '../../shared/plain-text.ts';

export const REMOTE_SERVER_ADDRESS_MAX = 2048;

/** The command that an administrator runs to offer a server to an account. */
export const SERVER_ENROLL_COMMAND = 'sudo tarn-server enroll';

export interface ServerAddress {
  readonly address: string;
  /** With its port where the address names one. */
  readonly host: string;
}

export function parseServerAddress(text: string): ServerAddress | null {
  if (text.length > REMOTE_SERVER_ADDRESS_MAX) return null;
  const url = URL.parse(text);
  if (!url || !isSafeTransport(url) || url.username !== '' || url.password !== '') return null;
  // The text still shows an empty query or fragment, which would swallow every path added to it.
  if (/[?#]/.test(url.href) || /%2f|%5c|\.\./i.test(url.pathname)) return null;
  return { address: url.href.replace(/\/$/, ''), host: url.host };
}

/** The address without what makes no difference. */
export function normalizeServerAddress(text: string): string {
  const url = URL.parse(text);
  // A host with a port alone reads as an address of some other scheme, which has no host.
  return withoutTrailing(url?.host ? url.origin + url.pathname : text, /\//);
}

export function sameServerAddress(one: string, other: string): boolean {
  return normalizeServerAddress(one.trim()) === normalizeServerAddress(other.trim());
}
