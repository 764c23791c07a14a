import type { IncomingHttpHeaders, OutgoingHttpHeaders } from 'node:http';
import { endToEndHeaders } from '../../../shared/node/end-to-end-headers.ts';

/** The headers that travel on. What speaks to proxies ends at this one. */
export function forwardedHeaders(headers: IncomingHttpHeaders): OutgoingHttpHeaders {
  return Object.fromEntries(
    Object.entries(endToEndHeaders(headers)).filter(
      ([name, value]) => value !== undefined && !name.startsWith('proxy-'),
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
