/** Which addresses belong to this computer or to its local network. */
import { isIPv4, isIPv6 } from 'node:net';
import { normalizeHost } from './host-name.ts';

const IPV6_GROUPS = 8;

/** What is no address counts as private: nobody may dial it. */
export function isPrivateAddress(address: string): boolean {
  const [literal = ''] = normalizeHost(address).split('%');
  if (isIPv4(literal)) return isPrivateIPv4(octetsOf(literal));
  const groups = isIPv6(literal) ? parseIPv6(literal) : null;
  return !groups || isPrivateIPv6(groups);
}

function isPrivateIPv4([a = 0, b = 0]: readonly number[]): boolean {
  return (
    a === 0 ||
    a === 10 ||
    (a === 100 && b >= 64 && b <= 127) ||
    a === 127 ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && b === 168) ||
    a >= 224
  );
}

function isPrivateIPv6(groups: readonly number[]): boolean {
  const [first = 0, second = 0, , , , sixth = 0, high = 0, low = 0] = groups;
  const isZero = (from: number, to: number) => groups.slice(from, to).every(group => group === 0);
  const embedded = [high >> 8, high & 0xff, low >> 8, low & 0xff];
  if (isZero(0, 5) && (sixth === 0 || sixth === 0xffff)) {
    const unspecifiedOrLoopback = isZero(5, 7) && low <= 1;
    return unspecifiedOrLoopback || isPrivateIPv4(embedded);
  }
  // Translated to IPv4 on the way.
  if (first === 0x64 && second === 0xff9b && isZero(2, 6)) return isPrivateIPv4(embedded);
  const linkLocal = (first & 0xffc0) === 0xfe80;
  const siteLocal = (first & 0xffc0) === 0xfec0;
  const uniqueLocal = (first & 0xfe00) === 0xfc00;
  const multicast = (first & 0xff00) === 0xff00;
  return linkLocal || siteLocal || uniqueLocal || multicast;
}

/** The eight groups of a literal without brackets and zone, or null when it is none. */
export function parseIPv6(literal: string): readonly number[] | null {
  const text = withoutDots(literal);
  const sides = text?.split('::').map(side => (side === '' ? [] : side.split(':')));
  if (!sides || sides.length > 2) return null;
  const [head = [], tail = []] = sides;
  const missing = IPV6_GROUPS - head.length - tail.length;
  if (sides.length === 2 ? missing < 1 : missing !== 0) return null;
  const groups = [...head, ...Array<string>(missing).fill('0'), ...tail];
  if (!groups.every(group => /^[0-9a-f]{1,4}$/i.test(group))) return null;
  return groups.map(group => Number.parseInt(group, 16));
}

/** An IPv4 address at the end is written as two groups instead. */
function withoutDots(literal: string): string | null {
  const end = literal.slice(literal.lastIndexOf(':') + 1);
  if (!end.includes('.')) return literal;
  if (!isIPv4(end)) return null;
  const [a = 0, b = 0, c = 0, d = 0] = octetsOf(end);
  const groups = [a * 256 + b, c * 256 + d].map(group => group.toString(16));
  return literal.slice(0, -end.length) + groups.join(':');
}

function octetsOf(literal: string): readonly number[] {
  return literal.split('.').map(Number);
}
