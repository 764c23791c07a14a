import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';

/** Its requests end with the connection. */
export function fetchUntil(signal: AbortSignal, fetch: FetchLike): FetchLike {
  return (url, init) =>
    fetch(url, {
      ...init,
      signal: AbortSignal.any([signal, ...(init?.signal ? [init.signal] : [])]),
    });
}

/** For requests that carry the user's key: nobody else than the connector itself ever gets it. */
export function fetchOnlyFrom(endpoint: URL, fetch: FetchLike): FetchLike {
  return async (url, init) => {
    if (new URL(url).origin !== endpoint.origin) {
      throw new VerdalError('connector-redirect-origin-mismatch');
    }
    return fetch(url, { ...init, redirect: 'error' });
  };
}
