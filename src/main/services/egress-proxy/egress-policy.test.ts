import { expect, test } from 'vitest';
import type { NetworkMode } from '../../../domain/tasks/task-settings.ts';
import { decide, reachesPrivate } from './egress-policy.ts';
import { isPrivateAddress, parseIPv6 } from './private-address.ts';

const ALLOWLIST = [
  'https://Docs.Example./path',
  '*.below.example',
  '.dotted.example',
  'ported.example:8080',
  '[::1]:443',
  'münchen.example',
  '10.1.2.3',
  '*',
  '*.*',
];

function reasonOf(mode: NetworkMode, host: string, port = 443, routerHost = 'router.example:8443') {
  return decide({ mode, allowlist: ALLOWLIST, routerHost }, host, port).reason;
}

test.each<[NetworkMode, string, number, string]>([
  ['off', 'Router.example.', 443, 'router'],
  ['router-only', 'router.example', 8443, 'router'],
  ['full', 'router.example', 22, 'bad-port'],
  ['off', 'docs.example', 443, 'blocked-mode'],
  ['router-only', 'docs.example', 0, 'bad-port'],
  ['allowlist', 'docs.example', 80, 'allowlist'],
  ['allowlist', 'docs.example', 8080, 'bad-port'],
  ['allowlist', 'www.docs.example', 443, 'not-in-allowlist'],
  ['allowlist', 'other.example', 8080, 'not-in-allowlist'],
  ['allowlist', 'x.y.below.example', 443, 'allowlist'],
  ['allowlist', 'below.example', 443, 'not-in-allowlist'],
  ['allowlist', 'notbelow.example', 443, 'not-in-allowlist'],
  ['allowlist', 'a.dotted.example', 443, 'allowlist'],
  ['allowlist', 'ported.example', 443, 'allowlist'],
  ['allowlist', 'ported.example', 8080, 'bad-port'],
  ['allowlist', '[::1]', 443, 'allowlist'],
  ['allowlist', 'xn--mnchen-3ya.example', 443, 'allowlist'],
  ['allowlist', '10.1.2.3', 443, 'allowlist'],
  ['allowlist', 'docs.example/evil.example', 443, 'not-in-allowlist'],
  ['allowlist', '', 443, 'not-in-allowlist'],
  ['full', 'example.com', 443, 'full'],
  ['full', 'example.com', 25, 'bad-port'],
  ['full', '198.18.0.1', 443, 'full'],
  ['full', '', 443, 'private-address'],
])('in mode "%s" %s:%i gives "%s"', (mode, host, port, reason) => {
  expect(reasonOf(mode, host, port)).toBe(reason);
});

test('a router without a port of its own opens the usual ones, and one that is no host nothing', () => {
  expect(reasonOf('off', 'router.example', 8443, 'http://router.example:80/v1')).toBe('bad-port');
  expect(reasonOf('off', 'router.example', 443, 'http://router.example:80/v1')).toBe('router');
  for (const nothing of ['', ' ', 'a b']) {
    expect(reasonOf('off', nothing, 443, nothing)).toBe('blocked-mode');
  }
});

test.each([
  ['0.0.0.0', '10.255.0.1', '100.64.0.1', '100.127.0.1', '127.1.2.3', '169.254.169.254'],
  ['172.16.0.1', '172.31.0.1', '192.168.0.1', '224.0.0.1', '255.255.255.255'],
  ['::', '::1', '0:0:0:0:0:0:0:1', '::ffff:10.0.0.1', '::ffff:7f00:1', '::127.0.0.1'],
  ['64:ff9b::c0a8:1', 'fe80::1%eth0', 'febf::1', 'fec0::1', 'fc00::1', 'fdff::1', 'ff02::1'],
  ['no address', 'localhost', ''],
])('%s and the like are private', (...addresses) => {
  expect(addresses.filter(address => !isPrivateAddress(address))).toEqual([]);
});

test('addresses beside the private ranges are public', () => {
  const addresses = ['1.1.1.1', '100.63.0.1', '100.128.0.1', '169.253.0.1', '172.15.0.1'];
  addresses.push('172.32.0.1', '192.167.0.1', '223.255.255.255', '::ffff:1.1.1.1', '2606:4700::1');
  expect(addresses.filter(isPrivateAddress)).toEqual([]);
});

test.each(['1::2::3', '1:2:3:4:5:6:7:8:9', '1:2:3:4:5:6:7::8', '00001::', '1:2', '::1.2.3', '::g'])(
  'no address is read out of %s',
  text => {
    expect(parseIPv6(text)).toBeNull();
  },
);

test('one private address among public ones refuses the name, unless a local name was allowed', () => {
  const mixed = ['1.1.1.1', '192.168.0.9'];
  const listed = { allowed: true, reason: 'allowlist' } as const;
  const full = { allowed: true, reason: 'full' } as const;
  expect(reachesPrivate(full, 'example.com', mixed)).toBe(true);
  expect(reachesPrivate(full, 'printer.local', mixed)).toBe(true);
  expect(reachesPrivate(listed, 'example.com', mixed)).toBe(true);
  expect(reachesPrivate(listed, 'printer.local', mixed)).toBe(false);
  expect(reachesPrivate({ allowed: true, reason: 'router' }, 'example.com', mixed)).toBe(false);
});
