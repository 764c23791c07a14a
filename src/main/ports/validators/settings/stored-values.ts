/** Keeps what a profile holds already out of reach of rules that came later. */
import { equal, isRecord } from '../../../../shared/unknown-values.ts';

type Fields = Readonly<Record<string, unknown>>;

/**
 * A check that accepts what it refuses if it is among the stored values. One entry from an earlier
 * version would otherwise lock its user out of all settings, which pages send as a whole.
 */
export function orStored<Given, Value>(
  check: (value: Given) => Value,
  stored: readonly Value[] = [],
): (value: Given) => Value {
  return value => {
    try {
      return check(value);
    } catch (refusal) {
      const known = stored.find(entry => equal(entry, value));
      if (known === undefined) throw refusal;
      return known;
    }
  };
}

/** The length of a document without the fields that the stored one has in the same place or list. */
export function addedLength(document: Fields, stored: Fields): number {
  const added = Object.entries(document).map(([key, value]) => {
    const known = new Set(fieldTexts(stored[key]));
    const withoutKnown = (part: unknown) =>
      isRecord(part)
        ? Object.fromEntries(Object.entries(part).filter(field => !known.has(textOf(field))))
        : part;
    return [key, Array.isArray(value) ? value.map(withoutKnown) : withoutKnown(value)];
  });
  return textOf(Object.fromEntries(added)).length;
}

function fieldTexts(value: unknown): readonly string[] {
  return [value].flat().filter(isRecord).flatMap(Object.entries).map(textOf);
}

function textOf(value: unknown): string {
  return JSON.stringify(value);
}
