/**
 * Brings changes of the same settings together, however many windows made them. The main process
 * merges what it saves, a page what it has not saved yet.
 */

import { equal, isRecord, ownValue } from '../../shared/unknown-values.ts';
import { VerdalError } from '../ports/port-errors.ts';

type Fields = Readonly<Record<string, unknown>>;

/**
 * What `incoming` changed since `baseline`, on top of what others made of it meanwhile (`current`).
 * Fails with "settings-conflict" when both changed one value differently, unless told to prefer the
 * incoming one. Lists are values: their entries are never mixed.
 */
export function mergeSettings<Value>(
  current: Value,
  incoming: Value,
  baseline: Value,
  preferIncoming = false,
): Value {
  if (equal(incoming, baseline)) return current;
  if (equal(current, baseline) || equal(current, incoming)) return incoming;
  if (isRecord(current) && isRecord(incoming) && isRecord(baseline)) {
    // Every field comes from one of the three, and so does its type.
    return mergeFields(current, incoming, baseline, preferIncoming) as Value;
  }
  if (preferIncoming) return incoming;
  throw new VerdalError('settings-conflict');
}

function mergeFields(
  current: Fields,
  incoming: Fields,
  baseline: Fields,
  preferIncoming: boolean,
): Fields {
  const keys = new Set([current, incoming, baseline].flatMap(Object.keys));
  const merged = [...keys].map(key => {
    const [now, wanted, before] = [current, incoming, baseline].map(fields =>
      ownValue(fields, key),
    );
    return [key, mergeSettings(now, wanted, before, preferIncoming)] as const;
  });
  return Object.fromEntries(merged.filter(([, value]) => value !== undefined));
}
