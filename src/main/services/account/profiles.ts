/**
 * Every account on this computer has a profile folder of its own. The marker beside them says which
 * one opens, and which account owns the machine folder itself, where the first profile lives.
 */
import { mkdirSync, readFileSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';
import { writeFileAtomicSync } from '../../../shared/node/atomic-write.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { canonicalPath } from '../files/paths.ts';
import { boundProfileId, parseServerBindingKey } from './account-identity.ts';

const PROFILES_FILE = 'profiles.json';
const PROFILES_DIR = 'profiles';
const ACCOUNT_PROFILE_ID = /^[0-9a-f]{24}$/;

/** Both fields are account profile ids. */
export interface ProfilesMarker {
  /** The profile that opens at start. */
  readonly active?: string;
  /** The account whose profile is the machine folder. */
  readonly legacyOwner?: string;
}

/** Fails when there is a marker that cannot be read: guessing would open somebody else's profile. */
export function readProfiles(machineFolder: string): ProfilesMarker {
  try {
    return parseMarker(readFileSync(join(machineFolder, PROFILES_FILE), 'utf8'));
  } catch (error) {
    if (isMissing(error)) return {};
    throw new Error(`profiles marker unreadable: ${messageOf(error)}`, { cause: error });
  }
}

export function writeProfiles(machineFolder: string, marker: ProfilesMarker): void {
  mkdirSync(machineFolder, { recursive: true, mode: 0o700 });
  writeFileAtomicSync(join(machineFolder, PROFILES_FILE), JSON.stringify(marker));
}

/** Until an account owns the machine folder, every account works in it. */
function profileDir(
  machineFolder: string,
  accountId: string | undefined,
  marker = readProfiles(machineFolder),
): string {
  const { legacyOwner } = marker;
  if (accountId === undefined || legacyOwner === undefined || accountId === legacyOwner) {
    return machineFolder;
  }
  return join(machineFolder, PROFILES_DIR, accountId);
}

export function activeProfileDir(machineFolder: string): string {
  const marker = readProfiles(machineFolder);
  return profileDir(machineFolder, marker.active, marker);
}

/** Makes the account's profile the one that opens at the next start, and gives its folder. */
export function activateProfile(machineFolder: string, accountId: string): string {
  const marker = readProfiles(machineFolder);
  writeProfiles(machineFolder, { ...marker, active: accountId });
  return profileDir(machineFolder, accountId, marker);
}

/**
 * Whether the account works in the opened profile. The first account that signs in where nobody
 * owns the machine folder becomes its owner.
 */
export function profileBelongsTo(
  machineFolder: string,
  profileFolder: string,
  accountId: string,
): boolean {
  const marker = readProfiles(machineFolder);
  if (marker.legacyOwner === undefined && isSameFolder(profileFolder, machineFolder)) {
    writeProfiles(machineFolder, { legacyOwner: accountId, active: accountId });
    return true;
  }
  return isSameFolder(profileFolder, profileDir(machineFolder, accountId, marker));
}

/**
 * Finds the owner of a machine folder that is older than the profiles: the one account for which
 * servers were enrolled in it. With several nobody can tell.
 */
export function inferLegacyOwner(
  machineFolder: string,
  bindingKeys: readonly string[],
): string | undefined {
  const marker = readProfiles(machineFolder);
  if (marker.legacyOwner !== undefined) return marker.legacyOwner;
  const bindings = bindingKeys.map(parseServerBindingKey).filter(binding => binding !== null);
  const [owner, ...others] = new Set(bindings.map(boundProfileId).filter(id => id !== null));
  if (owner === undefined || others.length > 0) return undefined;
  writeProfiles(machineFolder, { legacyOwner: owner, active: marker.active ?? owner });
  return owner;
}

/** The browser storage of a profile; the first profile keeps the plain name. */
export function profilePartition(
  base: string,
  machineFolder: string,
  profileFolder: string,
): string {
  if (isSameFolder(profileFolder, machineFolder)) return base;
  return `${base}-${basename(profileFolder)}`;
}

/** By where the folders really are: an account that seems to live elsewhere restarts without end. */
function isSameFolder(one: string, other: string): boolean {
  return canonicalPath(resolve(one)) === canonicalPath(resolve(other));
}

function parseMarker(text: string): ProfilesMarker {
  const value: unknown = JSON.parse(text);
  if (typeof value !== 'object' || value === null || Array.isArray(value)) {
    throw new Error('Expected an object');
  }
  return { ...accountIn(value, 'active'), ...accountIn(value, 'legacyOwner') };
}

function accountIn(value: object, field: keyof ProfilesMarker): ProfilesMarker {
  const id: unknown = Reflect.get(value, field);
  return typeof id === 'string' && ACCOUNT_PROFILE_ID.test(id) ? { [field]: id } : {};
}

function isMissing(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT';
}
