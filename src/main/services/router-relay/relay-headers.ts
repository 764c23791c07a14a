/** The headers that travel between an engine and the router, and those that end at the relay. */
import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http';
import { endToEndHeaders } from '../../../shared/node/end-to-end-headers.ts';
import { TARN_CLIENT_HEADER } from '../../../shared/tarn-client.ts';

const CLIENT = TARN_CLIENT_HEADER.toLowerCase();
const SESSION = 'x-session-id';
const SESSION_MAX = 128;

/** The relay sets them itself. */
const OWN: ReadonlySet<string> = new Set([
  'host',
  'authorization',
  'x-api-key',
  'content-length',
  CLIENT,
]);

/** They speak to the relay only, which has met the last one by reading the whole body. */
const ENGINE_ONLY: ReadonlySet<string> = new Set([SESSION, 'x-session-affinity', 'expect']);

export function relayedHeaders(headers: IncomingHttpHeaders): OutgoingHttpHeaders {
  return Object.fromEntries(
    Object.entries(endToEndHeaders(headers)).filter(([name]) => !OWN.has(name)),
  );
}

export function routerHeaders(
  headers: IncomingHttpHeaders,
  own: { readonly key: string; readonly host: string; readonly client: string },
): OutgoingHttpHeaders {
  const passed = Object.entries(relayedHeaders(headers)).filter(([name]) => !ENGINE_ONLY.has(name));
  return {
    ...Object.fromEntries(passed),
    authorization: `Bearer ${own.key}`,
    host: own.host,
    [CLIENT]: own.client,
    // The usage is read from the answer as it passes.
    'accept-encoding': 'identity',
  };
}

/** Names the engine's session to those who account for its requests. */
export function engineSessionOf({ [SESSION]: id }: IncomingHttpHeaders): string | null {
  return typeof id === 'string' && id !== '' ? id.slice(0, SESSION_MAX) : null;
}
