/** What an engine may ask of the router with the user's key: nothing of the account itself. */
const INFERENCE: ReadonlySet<string> = new Set([
  '/v1/chat/completions',
  '/v1/responses',
  '/v1/messages',
]);
const QUERIES: ReadonlySet<string> = new Set(['/v1/messages/count_tokens']);
const READS: ReadonlySet<string> = new Set(['/v1/models', '/v1/generation']);

/**
 * Takes the path as it was sent: one that only reads like an allowed path once it has been resolved
 * may lead elsewhere.
 */
export function relayPathAllowed(method: string, path: string): boolean {
  if (method === 'GET') return READS.has(path);
  return method === 'POST' && (INFERENCE.has(path) || QUERIES.has(path));
}

export function isCompletion(method: string, path: string): boolean {
  return method === 'POST' && INFERENCE.has(path);
}

/** Null when the address is none, or when the request would leave the router. */
export function routerUrl(origin: string, requestTarget: string): URL | null {
  const router = URL.parse(origin);
  const url = URL.parse(requestTarget, origin);
  if (!url || url.origin !== router?.origin) return null;
  return url.protocol === 'https:' || url.protocol === 'http:' ? url : null;
}
