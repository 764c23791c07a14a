import { isRecord } from '../../../../shared/unknown-values.ts';
import { redactSecrets } from '../../log/secrets.ts';

/** The same answer without any secret that this process knows. */
export function maskedResult<T>(result: T): T {
  return masked(result) as T;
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
