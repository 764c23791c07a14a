/** References to environment variables in the settings of other applications. */
import { ownValue } from '../../../../shared/unknown-values.ts';
import type { Variables } from './import-home.ts';

/** `${NAME}`, `${NAME:-fallback}` and `$NAME`. */
const REFERENCE = /\$(?:\{([A-Za-z_]\w*)(?::-([^}]*))?\}|([A-Za-z_]\w*))/g;

/** Null when a variable is missing that has no fallback. */
export function expandEnv(value: string, env: Variables): string | null {
  let isComplete = true;
  const expanded = value.replace(
    REFERENCE,
    (_, braced?: string, fallback?: string, bare?: string) => {
      const found = ownValue(env, braced ?? bare ?? '') ?? fallback;
      if (found === undefined) isComplete = false;
      return found ?? '';
    },
  );
  return isComplete ? expanded : null;
}

export function hasReference(value: string): boolean {
  return /\$\{?[A-Za-z_]/.test(value);
}
