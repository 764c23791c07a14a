import { mkdirSync, readFileSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { accountBindingIdentity, accountProfileId, serverBindingKey } from './account-identity.ts';
import {
  activateProfile,
  activeProfileDir,
  inferLegacyOwner,
  profileBelongsTo,
  profilePartition,
  readProfiles,
  writeProfiles,
} from './profiles.ts';

const OWNER = '0123456789abcdef01234567';
const OTHER = 'fedcba9876543210fedcba98';

test('switching accounts changes what opens, never who owns the first profile', () => {
  const folder = join(temporaryFolder(), 'machine');
  expect(activeProfileDir(folder)).toBe(folder);
  // Nobody owns the machine folder yet, so everybody works in it.
  expect(activateProfile(folder, OTHER)).toBe(folder);

  writeProfiles(folder, { active: OWNER, legacyOwner: OWNER });
  expect(activeProfileDir(folder)).toBe(folder);
  expect(activateProfile(folder, OTHER)).toBe(join(folder, 'profiles', OTHER));
  expect(activeProfileDir(folder)).toBe(join(folder, 'profiles', OTHER));
  expect(activateProfile(folder, OWNER)).toBe(folder);
  expect(readProfiles(folder)).toEqual({ active: OWNER, legacyOwner: OWNER });
  expect(statSync(join(folder, 'profiles.json')).mode & 0o777).toBe(0o600);
});

test.each([
  ['capital letters', OTHER.toUpperCase()],
  ['a wrong length', OTHER.slice(1)],
  ['a path', '../../../../somewhere/el'],
  ['no text', 7],
])('an id with %s opens no profile', (_, active) => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'profiles.json'), JSON.stringify({ active, legacyOwner: OWNER }));
  expect(readProfiles(folder)).toEqual({ legacyOwner: OWNER });
  expect(activeProfileDir(folder)).toBe(folder);
});

test.each(['{"active":', 'null', '[]'])('a damaged marker is told and kept: %s', text => {
  const folder = temporaryFolder();
  const file = join(folder, 'profiles.json');
  writeFileSync(file, text);
  expect(() => activeProfileDir(folder)).toThrow(/^profiles marker unreadable: ./);
  expect(() => activateProfile(folder, OTHER)).toThrow(/^profiles marker unreadable: ./);
  expect(readFileSync(file, 'utf8')).toBe(text);
});

test('a marker that is there but cannot be read does not count as missing', () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'profiles.json'));
  expect(() => readProfiles(folder)).toThrow(/^profiles marker unreadable: EISDIR/);
});

test('the first account adopts the machine folder, every other one gets its own profile', () => {
  const folder = temporaryFolder();
  expect(profileBelongsTo(folder, folder, OWNER)).toBe(true);
  expect(readProfiles(folder)).toEqual({ active: OWNER, legacyOwner: OWNER });
  expect(profileBelongsTo(folder, folder, OTHER)).toBe(false);

  const profile = activateProfile(folder, OTHER);
  // Also when the profiles were moved to another disk.
  mkdirSync(join(folder, 'moved', OTHER), { recursive: true });
  symlinkSync(join(folder, 'moved'), join(folder, 'profiles'));
  expect(profileBelongsTo(folder, join(folder, 'moved', OTHER), OTHER)).toBe(true);
  expect(profileBelongsTo(folder, profile, OWNER)).toBe(false);

  expect(profilePartition('persist:pages', folder, folder)).toBe('persist:pages');
  expect(profilePartition('persist:pages', folder, profile)).toBe(`persist:pages-${OTHER}`);
});

const SERVERS = ['0b9d7a1c-52e4-4f0a-9c3b-1234567890ab', '0b9d7a1c-52e4-4f0a-9c3b-1234567890ac'];
const ROUTER = 'https://router.test:8443';
const keysOf = (email: string) =>
  SERVERS.map(server => serverBindingKey(accountBindingIdentity(ROUTER, email), server));
const ANN = accountProfileId(ROUTER, 'ann@mail.test');

test.each([
  ['one account', {}, keysOf('ann@mail.test'), { legacyOwner: ANN, active: ANN }],
  [
    'a profile that is open',
    { active: OTHER },
    keysOf('ann@mail.test'),
    { legacyOwner: ANN, active: OTHER },
  ],
  ['a known owner', { legacyOwner: OWNER }, keysOf('ann@mail.test'), { legacyOwner: OWNER }],
  ['two accounts', {}, [...keysOf('ann@mail.test'), ...keysOf('bob@mail.test')], {}],
  ['no account', {}, ['damaged', SERVERS[0] ?? ''], {}],
])('the owner of an old machine folder is found by its servers: %s', (_, before, keys, after) => {
  const folder = temporaryFolder();
  writeProfiles(folder, before);
  expect(inferLegacyOwner(folder, keys)).toBe(
    'legacyOwner' in after ? after.legacyOwner : undefined,
  );
  expect(readProfiles(folder)).toEqual(after);
});
