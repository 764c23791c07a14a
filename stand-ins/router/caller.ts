/** Who asks: the key that a request brings, and the account to which it belongs. */
import type { AccountUser } from '../../src/domain/account/auth-state.ts';
import { HttpFailure } from './http-failure.ts';
import type { Exchange } from './router-state.ts';

/** The engine of a model that speaks another protocol sends its key in a header of its own. */
export function keyIdOf({ state, request: { headers } }: Exchange): string {
  const own = headers['x-api-key'];
  const key = headers.authorization?.replace(/^Bearer /i, '') ?? (Array.isArray(own) ? '' : own);
  const id = key ? state.accounts.idOf(key) : null;
  if (!id) throw new HttpFailure({ refuse: 401, message: 'Invalid key' });
  return id;
}

export function userOf(exchange: Exchange): AccountUser {
  return exchange.state.accounts.ownerOf(keyIdOf(exchange));
}
