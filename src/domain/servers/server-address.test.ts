import { expect, test } from 'vitest';
import { parseServerAddress, sameServerAddress } from './server-address.ts';

test.each([
  ['https://Host.example:8443/team/', 'https://host.example:8443/team', 'host.example:8443'],
  ['https://host.example/a/../b', 'https://host.example/b', 'host.example'],
  ['http://localhost:4096', 'http://localhost:4096', 'localhost:4096'],
  ['http://[::1]:4096/', 'http://[::1]:4096', '[::1]:4096'],
])('%s is a server', (text, address, host) => {
  expect(parseServerAddress(text)).toEqual({ address, host });
});

test.each([
  'http://host.example',
  'http://localhost.example',
  'ftp://localhost',
  'host.example',
  'https://me@host.example',
  'https://:pw@host.example',
  'https://host.example/?',
  'https://host.example/?a=1',
  'https://host.example/#',
  'https://host.example/a%2Fb',
  'https://host.example/a%5cb',
  'https://host.example/a..b',
  `https://host.example/${'a'.repeat(2048)}`,
])('%s is refused', text => {
  expect(parseServerAddress(text)).toBeNull();
});

test('two addresses are the same server whatever makes no difference to it', () => {
  expect(sameServerAddress('https://Host.example/team/', ' https://host.example/team ')).toBe(true);
  expect(sameServerAddress('no address/', 'no address')).toBe(true);
  expect(sameServerAddress('https://host.example/a', 'https://host.example/b')).toBe(false);
  expect(sameServerAddress('one.example:443', 'other.example:443')).toBe(false);
});
