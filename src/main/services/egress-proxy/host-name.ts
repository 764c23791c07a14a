/** Names and addresses of hosts in the one form in which they are compared. */
import { isIP, isIPv6 } from 'node:net';
import { domainToASCII } from 'node:url';

/** Other spellings of an IPv4 address (decimal, octal, hexadecimal, short) become the usual one. */
export function normalizeHost(host: string): string {
  const text = host
    .trim()
    .toLowerCase()
    .replace(/^\[(.*)\]$/, '$1')
    .replace(/\.$/, '');
  // The conversion would cut the text at these, and so turn it into the name of another host.
  if (isIPv6(text) || /[/?#\\]/.test(text)) return text;
  return domainToASCII(text) || text;
}

export function isIPLiteral(host: string): boolean {
  return isIP(host) !== 0;
}

export function isPrivateHostname(host: string): boolean {
  return host === '' || host === 'localhost' || host.endsWith('.localhost');
}

/** Names that everybody knows to be local: whoever allows one means the local network. */
export function isLocalTrustName(host: string): boolean {
  return /(^|\.)localhost$|\.local$/.test(normalizeHost(host));
}
