import { expect, test } from 'vitest';
import { installerFor, parseDesktopRelease } from './release-feed.ts';

const base = 'https://releases.example/app/';
const file = (rest: string, version = '1.2.3') => ({ name: `tarn-verdal-${version}-${rest}` });

function releaseOf(names: readonly string[], more = {}) {
  const files = names.map(name => file(name));
  return parseDesktopRelease({ base, manifest: { version: '1.2.3', files, ...more } });
}

test('a release lists what can be installed, the preferred first', () => {
  const manifest = {
    version: '1.2.3',
    date: 'no date',
    checksums: 'SHA256SUMS-v1.2.3.txt',
    files: [
      file('linux-x86_64.rpm'),
      { ...file('linux-amd64.deb'), size: 7 },
      file('linux-amd64.deb'),
      file('mac-amd64.dmg'),
      file('win-x64.exe', '1.2.4'),
      { name: 'other.deb' },
      'text',
      file('mac-arm64.dmg'),
    ],
  };
  const release = parseDesktopRelease({ base, manifest });
  expect(release?.installers.map(({ name, arch, size }) => [name, arch, size])).toEqual([
    ['tarn-verdal-1.2.3-mac-arm64.dmg', 'arm64', null],
    ['tarn-verdal-1.2.3-linux-amd64.deb', 'x64', 7],
    ['tarn-verdal-1.2.3-linux-x86_64.rpm', 'x64', null],
  ]);
  expect(release).toMatchObject({
    date: null,
    checksums: 'https://releases.example/app/releases/SHA256SUMS-v1.2.3.txt',
  });
  expect(release?.installers[1]?.url).toBe(
    'https://releases.example/app/releases/tarn-verdal-1.2.3-linux-amd64.deb',
  );
});

test.each([
  ['a foreign form of version', base, { version: '1.2' }],
  ['too many files', base, { files: Array(33).fill(file('linux-amd64.deb')) }],
  ['no installer', base, { files: [file('linux-amd64.zip')] }],
  ['an address with a query', 'https://releases.example/?a', {}],
  ['a user in the address', 'https://me@releases.example/', {}],
  ['an address that others can listen to', 'http://releases.example/', {}],
])('a release with %s is refused', (_, from, change) => {
  const manifest = { version: '1.2.3', files: [file('linux-amd64.deb')], ...change };
  expect(parseDesktopRelease({ base: from, manifest })).toBeNull();
});

test.each([
  ['mac', 'arm64', 'mac-x64.dmg', true],
  ['win', 'arm64', 'win-x64.exe', true],
  ['win', 'ia32', 'win-x64.exe', false],
  ['linux', 'arm64', 'linux-amd64.deb', false],
  ['linux', 'x64', 'linux-amd64.rpm', false],
] as const)('%s on %s can install %s: %s', (os, arch, name, fits) => {
  const release = releaseOf([name]);
  expect(release && installerFor(release, os, arch) !== undefined).toBe(fits);
});
