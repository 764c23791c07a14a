import { SANDBOX_KEY_PREFIX } from '../../../shared/build-settings.ts';
import { bearerToken } from '../../../shared/node/bearer-token.ts';

/** Every value of each header, by its name in lower case. */
type DistinctHeaders = Readonly<Partial<Record<string, readonly string[]>>>;

/**
 * The relay token that a request carries where a key of the router would stand. Engines use one
 * header or the other; what contradicts itself presents nothing.
 */
export function presentedSandboxToken(headers: DistinctHeaders): string | null {
  const { authorization, 'x-api-key': apiKey } = headers;
  const tokens: (string | null)[] = [];
  if (authorization) tokens.push(tokenIn(authorization, bearerToken));
  if (apiKey) tokens.push(tokenIn(apiKey, value => value.trim()));
  const [token = null] = tokens;
  return tokens.every(other => other === token) ? token : null;
}

function tokenIn(
  values: readonly string[],
  keyIn: (value: string) => string | undefined,
): string | null {
  const [value = '', ...more] = values;
  const key = keyIn(value) ?? '';
  if (more.length > 0 || !key.startsWith(SANDBOX_KEY_PREFIX)) return null;
  return key.slice(SANDBOX_KEY_PREFIX.length) || null;
}
