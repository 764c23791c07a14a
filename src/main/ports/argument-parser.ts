import type { PortArgumentsOf } from '../../domain/ports/port-contract.ts';
import type { SettingsDocument } from '../../domain/settings/settings-document.ts';
import type { PortFamilyName, PortMethodOf } from '../../shared/ports-api.ts';

/**
 * Gives the value for the handler or refuses it; an argument that the caller left out is undefined.
 * With strict limits a parser refuses what it would otherwise cut to its limits. `settings` are
 * those of the profile.
 */
export type ArgumentParser<Value> = (
  value: unknown,
  strictLimits: boolean,
  settings: SettingsDocument,
) => Value;

/** For each method of the family: one parser for each argument that callers may give by the contract. */
export type FamilyParsers<Family extends PortFamilyName> = {
  readonly [Method in PortMethodOf<Family>]: ParsersOf<PortArgumentsOf<Family, Method>>;
};

type ParsersOf<Arguments extends readonly unknown[]> = {
  readonly [Index in keyof Arguments]-?: ArgumentParser<Arguments[Index] | undefined>;
};

/** Accepts an argument that was left out. */
export function optional<Value>(parse: ArgumentParser<Value>): ArgumentParser<Value | undefined> {
  return (value, ...rest) => (value === undefined ? undefined : parse(value, ...rest));
}

/** Accepts null; an argument that was left out is still the parser's to judge. */
export function nullable<Value>(parse: ArgumentParser<Value>): ArgumentParser<Value | null> {
  return (value, ...rest) => (value === null ? null : parse(value, ...rest));
}
