/** The names by which an address means this computer. */
import { escapeRegExp } from './plain-text.ts';

/** As addresses write them. */
const LOOPBACK_HOSTS: readonly string[] = ['localhost', '127.0.0.1', '[::1]'];

/** The origins under which the application's own pages may ask: from the disk, or from a server here. */
export const APP_ORIGIN = new RegExp(
  `^(?:file://|null|https?://(?:${LOOPBACK_HOSTS.map(escapeRegExp).join('|')})(?::\\d{1,5})?)$`,
);

/** Whether connections to the host never leave this computer. It may come without its brackets. */
export function isLoopbackHostname(hostname: string): boolean {
  const name = hostname.toLowerCase();
  return LOOPBACK_HOSTS.includes(name) || LOOPBACK_HOSTS.includes(`[${name}]`);
}

/** Whether nobody on the way can read what passes: it is encrypted, or never leaves this computer. */
export function isSafeTransport({ protocol, hostname }: URL): boolean {
  return protocol === 'https:' || (protocol === 'http:' && isLoopbackHostname(hostname));
}

/** Whether the address is of a web server on this computer. */
export function isServerHere(url: string): boolean {
  const { protocol, hostname = '' } = URL.parse(url) ?? {};
  return (protocol === 'http:' || protocol === 'https:') && isLoopbackHostname(hostname);
}
