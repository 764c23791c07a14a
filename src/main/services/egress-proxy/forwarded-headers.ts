import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http';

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

/** The headers that travel on. What speaks to proxies ends at this one. */
export function stripHopByHop(headers: IncomingHttpHeaders): OutgoingHttpHeaders {
  // A connection may name further headers as its own.
  const named = new Set(headers.connection?.split(',').map(name => name.trim().toLowerCase()));
  return Object.fromEntries(
    Object.entries(headers).filter(
      ([name, value]) =>
        value !== undefined &&
        !HOP_BY_HOP.has(name) &&
        !named.has(name) &&
        !name.startsWith('proxy-'),
    ),
  );
}

/**
 * Tells where the body ends, by how the client's own body was read. Without it the body of a
 * request that usually has none would pass as a further request, which nobody has checked.
 */
export function bodyFraming(headers: IncomingHttpHeaders): OutgoingHttpHeaders {
  if (headers['transfer-encoding'] !== undefined) return { 'transfer-encoding': 'chunked' };
  const length = headers['content-length'];
  return length === undefined ? {} : { 'content-length': length };
}
