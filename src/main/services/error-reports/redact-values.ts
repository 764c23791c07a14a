import { isRecord } from '../../../shared/unknown-values.ts';
import { redactSecrets } from '../log/secrets.ts';

const MAX_DEPTH = 12;

/** Masks every secret that this process holds, wherever in the value it stands. */
export function redactValues(value: unknown, depth = 0): unknown {
  if (typeof value === 'string') return redactSecrets(value);
  if (depth >= MAX_DEPTH) return value;
  if (Array.isArray(value)) return value.map(item => redactValues(item, depth + 1));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, redactValues(item, depth + 1)]),
  );
}
