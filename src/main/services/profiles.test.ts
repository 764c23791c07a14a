import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../test/support/temporary-folder.ts';
import { activateProfile, activeProfileDir, readProfiles, writeProfiles } from './profiles.ts';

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
