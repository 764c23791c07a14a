import { expect, test } from 'vitest';
import { assertMountGrantable, assertWindowsPath, grantScopeFromEnv } from './windows-grants.ts';

const PROFILE = 'C:\\Users\\ann';
const DATA = `${PROFILE}\\AppData\\Roaming\\Tarn Verdal`;
const HOST = {
  USERPROFILE: PROFILE,
  SystemRoot: 'C:\\Windows',
  ProgramFiles: 'C:\\Program Files',
  ProgramData: 'not a path',
};
const PROJECT = 'a1'.repeat(32);

function refusal(
  path: string,
  mode: 'ro' | 'rw',
  host: Record<string, string> = HOST,
  data = DATA,
): string | null {
  try {
    const mount = { hostPath: assertWindowsPath(path), mode };
    assertMountGrantable(mount, grantScopeFromEnv(host, data), data);
    return null;
  } catch (error) {
    return String(error);
  }
}

test.each([
  ['c:/', 'drive root'],
  ['C:\\data\\..', 'drive root'],
  [DATA, "app's own data"],
  [`${DATA}\\settings`, "app's own data"],
  [`${DATA}\\project-memory\\${PROJECT.toUpperCase()}`, "app's own data"],
  [PROFILE, "app's own data"],
  ['C:\\Users\\bob', 'a whole user profile'],
  ['c:\\windows\\Temp', 'Windows itself'],
  ['C:\\Windows.\\Temp', 'Windows itself'],
])('%s is granted to no sandbox', (path, reason) => {
  expect(refusal(path, 'ro')).toContain(reason);
  expect(refusal(path, 'rw')).toContain(reason);
});

test.each([
  [`${PROFILE}\\AppData\\Local\\x`, 'per-user Startup'],
  [`${PROFILE}\\.ssh`, 'SSH keys'],
  [`${PROFILE}\\.config\\tool`, 'dot entries'],
  [`${PROFILE}\\Documents`, 'PowerShell profiles'],
  [`${PROFILE}\\OneDrive\\Documents\\WindowsPowerShell`, 'PowerShell profiles'],
  ['C:\\Program Files\\Tool', 'run from there (C:\\Program Files)'],
])('%s is granted for reading only', (path, reason) => {
  expect(refusal(path, 'ro')).toBeNull();
  expect(refusal(path, 'rw')).toContain(reason);
});

test.each([
  'D:\\data',
  `${PROFILE}\\projects`,
  `${PROFILE}\\Documents\\letters`,
  `${DATA}\\memory`,
  `${DATA}\\project-memory\\${PROJECT}`,
])('%s is granted for writing', path => {
  expect(refusal(path, 'rw')).toBeNull();
});

test('a profile is protected wherever it lies, and others also when none is known', () => {
  const host = { USERPROFILE: 'D:\\Profiles\\me' };
  expect(refusal('D:\\Profiles', 'ro', host, 'E:\\data')).toContain('the whole user profile');
  expect(refusal('D:\\Profiles\\me\\work', 'rw', host, 'E:\\data')).toBeNull();
  expect(refusal(PROFILE, 'ro', {}, 'E:\\data')).toContain('a whole user profile');
  expect(refusal(`${PROFILE}\\.ssh`, 'rw', {}, 'E:\\data')).toBeNull();
});

test.each([
  ['c:/a//b/', 'c:\\a\\b'],
  ['C:\\a\\..\\b\\', 'C:\\b'],
  ['C:\\', 'C:\\'],
  ['C:\\notes. \\a.b', 'C:\\notes\\a.b'],
])('Windows reads %s as %s', (path, expected) => {
  expect(assertWindowsPath(path)).toBe(expected);
});

test.each(['C:x', '\\\\server\\share', 'C:\\a\tb', '/srv'])('%j is no path to grant', path => {
  const message = `mount must be an absolute Windows path without control characters: ${JSON.stringify(path)}`;
  expect(() => assertWindowsPath(path, 'mount')).toThrow(message);
});
