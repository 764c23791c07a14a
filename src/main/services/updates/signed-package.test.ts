import { expect, test } from 'vitest';
import { makerKeys } from '../../../../test/support/release-feed.ts';
import { signPackage, updateKind } from './signed-package.ts';

const maker = makerKeys();
const installed = { key: maker.publicKey, version: '1.0.0', arch: 'x64' };

const offer = (rest: string, signer = maker) =>
  signPackage({ name: `tarn-verdal-${rest}`, size: 1, sha512: 'a'.repeat(128) }, signer.privateKey);

test.each([
  ['an older version', offer('0.9.0-linux-amd64.deb')],
  ['the same version', offer('1.0.0-linux-amd64.deb')],
  ['another processor', offer('1.0.1-linux-arm64.deb')],
  ['another system', offer('1.0.1-mac-x64.dmg')],
  ['a foreign signature', offer('1.0.1-linux-amd64.deb', makerKeys())],
  [
    'another name',
    { ...offer('1.0.0-linux-amd64.deb'), name: 'tarn-verdal-1.0.1-linux-amd64.deb' },
  ],
  ['another digest', { ...offer('1.0.1-linux-amd64.deb'), sha512: 'b'.repeat(128) }],
])('a package with %s is never installed', (_, offered) => {
  expect(() => updateKind(offered, installed)).toThrow();
});

test('a newer version from the maker is installed by its kind', () => {
  expect(updateKind(offer('1.0.1-linux-amd64.deb'), installed)).toBe('deb');
  expect(updateKind(offer('1.0.1-linux-x86_64.rpm'), installed)).toBe('rpm');
});
