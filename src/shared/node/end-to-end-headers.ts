import type { IncomingHttpHeaders } from 'node:http';

/** They belong to one connection. */
const HOP_BY_HOP: ReadonlySet<string> = new Set([
  'connection',
  'keep-alive',
  'proxy-authenticate',
  'proxy-authorization',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
]);

/** The headers that travel on to the next connection, for a service that passes messages on. */
export function endToEndHeaders(headers: IncomingHttpHeaders): IncomingHttpHeaders {
  // A connection may name further headers as its own.
  const named = new Set(headers.connection?.split(',').map(name => name.trim().toLowerCase()));
  return Object.fromEntries(
    Object.entries(headers).filter(([name]) => !HOP_BY_HOP.has(name) && !named.has(name)),
  );
}
