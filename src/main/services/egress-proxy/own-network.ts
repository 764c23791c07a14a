/** Addresses that look public and still lead to this computer, or to its neighbours. */
import { isIPv4, isIPv6 } from 'node:net';
import { type NetworkInterfaceInfo, networkInterfaces } from 'node:os';
import { normalizeHost } from './host-name.ts';
import { parseIPv6 } from './private-address.ts';

const LOOK_AGAIN_MS = 1000;
/** Homes and offices get an IPv6 network of this size. */
const NETWORK_GROUPS = 4;

type Addresses = readonly Pick<NetworkInterfaceInfo, 'address'>[];

let known: { readonly addresses: Addresses; readonly until: number } | null = null;

export function isInOwnNetwork(address: string, own: Addresses = ownAddresses()): boolean {
  const [literal = ''] = normalizeHost(address).split('%');
  if (isIPv4(literal)) return own.some(each => each.address === literal);
  const network = networkOf(literal);
  return network !== null && own.some(each => networkOf(each.address) === network);
}

/** Null for what is no IPv6 address. */
function networkOf(address: string): string | null {
  const [literal = ''] = address.split('%');
  const groups = isIPv6(literal) ? parseIPv6(literal) : null;
  return groups?.slice(0, NETWORK_GROUPS).join(':') ?? null;
}

/** They change when the computer joins another network. */
function ownAddresses(): Addresses {
  if (!known || Date.now() >= known.until) {
    const addresses = Object.values(networkInterfaces()).flatMap(each => each ?? []);
    known = { addresses, until: Date.now() + LOOK_AGAIN_MS };
  }
  return known.addresses;
}
