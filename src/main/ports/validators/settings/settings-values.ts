/** The checks of the small values in the settings document. */
import { KNOWN_LANGUAGE_SERVERS } from '../../../../domain/language-tools/known-language-servers.ts';
import {
  APP_LIST_LIMITS,
  type LanguageServerConsent,
  type SandboxLimits,
  sandboxLimitBounds,
} from '../../../../domain/settings/settings-document.ts';
import {
  domainEntry,
  entriesOf,
  fail,
  integer,
  isRecord,
  MODEL_ID_MAX,
  str,
} from '../ipc-validate.ts';
import { orStored } from './stored-values.ts';

export function sandboxLimits(value: unknown): SandboxLimits {
  if (!isRecord(value)) return fail('sandboxLimits');
  const limit = (key: keyof SandboxLimits): number => {
    const { min, max } = sandboxLimitBounds[key];
    return integer(value[key], min, max, `sandboxLimits.${key}`);
  };
  return { cpu: limit('cpu'), memoryMb: limit('memoryMb'), diskGb: limit('diskGb') };
}

export function domainAllowlist(value: unknown, stored?: readonly string[]): readonly string[] {
  const entries = entriesOf(value, APP_LIST_LIMITS.domainAllowlist, 'domainAllowlist');
  return entries.map(orStored(domainEntry, stored));
}

export function favouriteModels(value: unknown, stored?: readonly string[]): readonly string[] {
  const entries = entriesOf(value, APP_LIST_LIMITS.favouriteModels, 'favouriteModels');
  return entries.map(orStored(model => str(model, 'model', MODEL_ID_MAX), stored));
}

export function languageServerConsent(value: unknown): LanguageServerConsent {
  if (!isRecord(value)) return fail('languageServers');
  const allowed = knownServers(value.allowed, 'languageServers.allowed');
  const declined = knownServers(value.declined, 'languageServers.declined');
  return { allowed, declined: declined.filter(id => !allowed.includes(id)) };
}

function knownServers(value: unknown, name: string): readonly string[] {
  const given = new Set(entriesOf(value ?? [], Number.POSITIVE_INFINITY, name));
  return [...given].filter(isKnownServer);
}

function isKnownServer(id: unknown): id is string {
  return KNOWN_LANGUAGE_SERVERS.some(known => known.id === id);
}

export function finiteNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

export function isTrue(value: unknown): boolean {
  return value === true;
}
