/** The user's key for a connector: what counts as one, and how it travels. */
import type { ConnectorCatalogEntry } from './connector-catalog.ts';

/** It goes into a header or an address: no blanks and no control characters. */
const API_KEY = /^[!-~\u0080-\uffff]{8,4096}$/;

export function isConnectorApiKey(value: unknown): value is string {
  return typeof value === 'string' && API_KEY.test(value);
}

export interface ApiKeyRequest {
  readonly endpoint: URL;
  readonly headers: Readonly<Record<string, string>>;
  /** Every form in which the key may come back in an answer or a failure. */
  readonly secrets: readonly string[];
}

export function apiKeyRequest(
  { url, apiKey: spec }: Pick<ConnectorCatalogEntry, 'url' | 'apiKey'>,
  key: string,
): ApiKeyRequest {
  const endpoint = new URL(url);
  if (!spec) return { endpoint, headers: {}, secrets: [key] };
  const secrets = secretForms(key);
  if (spec.placement === 'header') {
    return { endpoint, headers: { [spec.name]: `${spec.prefix ?? ''}${key}` }, secrets };
  }
  endpoint.searchParams.set(spec.name, key);
  const { search } = endpoint;
  return { endpoint, headers: {}, secrets: [...secrets, search.slice(search.indexOf('=') + 1)] };
}

/** As it is, in an address and inside a JSON text. */
export function secretForms(secret: string): readonly string[] {
  return [secret, encodeURIComponent(secret.toWellFormed()), JSON.stringify(secret).slice(1, -1)];
}
