import { isRecord } from '../../../shared/unknown-values.ts';
import { redactSecrets } from './secrets.ts';

/** The same value without any secret that this process knows, wherever in it one stands. */
export function maskedValues<T>(value: T): T {
  return masked(value) as T;
}

function masked(value: unknown): unknown {
  if (typeof value === 'string') return redactSecrets(value);
  if (Array.isArray(value)) return value.map(masked);
  if (isRecord(value)) {
    return Object.fromEntries(
      Object.entries(value).map(([name, member]) => [redactSecrets(name), masked(member)]),
    );
  }
  if (typeof value !== 'number') return value;
  const text = String(value);
  const shown = redactSecrets(text);
  return shown === text ? value : shown;
}
