/** The headers that travel between an engine and the router, and those that end at the relay. */
import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http';
import { TARN_CLIENT_HEADER } from '../../../shared/tarn-client.ts';

const CLIENT = TARN_CLIENT_HEADER.toLowerCase();
const SESSION = 'x-session-id';
const SESSION_MAX = 128;

/** They belong to one connection, or the relay sets them itself. */
const HOP: ReadonlySet<string> = new Set([
  'connection',
  'keep-alive',
  'proxy-authorization',
  'proxy-authenticate',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
  'host',
  'authorization',
  'x-api-key',
  'content-length',
  CLIENT,
]);

/** They speak to the relay only, which has met the last one by reading the whole body. */
const ENGINE_ONLY: ReadonlySet<string> = new Set([SESSION, 'x-session-affinity', 'expect']);

export function endToEndHeaders(headers: IncomingHttpHeaders): OutgoingHttpHeaders {
  // A connection may name further headers as its own.
  const named = new Set(headers.connection?.split(',').map(name => name.trim().toLowerCase()));
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => !HOP.has(name) && !named.has(name)),
  );
}

export function routerHeaders(
  headers: IncomingHttpHeaders,
  own: { readonly key: string; readonly host: string; readonly client: string },
): OutgoingHttpHeaders {
  const passed = Object.entries(endToEndHeaders(headers)).filter(
    ([name]) => !ENGINE_ONLY.has(name),
  );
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
