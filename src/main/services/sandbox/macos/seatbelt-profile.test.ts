import { join } from 'node:path';
import { expect, test } from 'vitest';
import { assertGrantableMac } from './seatbelt-grants.ts';
import { seatbeltProfile } from './seatbelt-profile.ts';

const INPUT = {
  binary: '/opt/node/bin/node',
  workDir: '/data/work',
  stateHome: '/data/home',
  mounts: [],
  ports: [],
};

test('a program may do what its profile says, each thing once', async () => {
  const profile = seatbeltProfile({
    ...INPUT,
    toolPaths: ['/data/documents'],
    mounts: [
      { hostPath: '/Users/me/Notes "2026"', mode: 'ro' },
      { hostPath: '/Users/me/project', mode: 'rw' },
      { hostPath: '/Users/me/project', mode: 'rw' },
      { hostPath: '/data/work', mode: 'rw' },
    ],
    ports: [3129, 3128, 3129],
    bindPort: 4000,
    bindPorts: [9229, 5173],
  });
  await expect(profile).toMatchFileSnapshot(join(import.meta.dirname, 'fixtures/seatbelt.sb'));
});

test.each([
  [{ binary: 'node' }, 'binary must be an absolute path without control characters: "node"'],
  [
    { mounts: [{ hostPath: '/a"\n(allow default)', mode: 'ro' as const }] },
    'mount must be an absolute path without control characters',
  ],
  [{ ports: [0] }, 'service port must be an integer in 1..65535: 0'],
  [{ bindPorts: [1.5] }, 'server port must be an integer in 1..65535: 1.5'],
])('there is no profile with %j', (change, message) => {
  expect(() => seatbeltProfile({ ...INPUT, ...change })).toThrow(message);
});

test.each([
  ['/Users/me/projects', null, null],
  ['/', 'whole home folder', 'whole home folder'],
  ['/Users', 'whole home folder', 'whole home folder'],
  ['/Users/me', 'whole home folder', 'whole home folder'],
  ['/Users/me/Verdal/work', "the app's own data", "the app's own data"],
  ['/Users/me/.ssh', null, 'for writing'],
  ['/Users/me/library/LaunchAgents', null, 'for writing'],
  ['/opt/homebrew', null, 'for writing'],
  ['/usr', null, 'for writing'],
])('%s can be granted or not, for reading and for writing', (path, forReading, forWriting) => {
  for (const [mode, refusal] of [
    ['ro', forReading],
    ['rw', forWriting],
  ] as const) {
    const grant = () => assertGrantableMac(path, mode, '/Users/me', '/Users/me/Verdal');
    if (refusal === null) expect(grant).not.toThrow();
    else expect(grant).toThrow(refusal);
  }
});
