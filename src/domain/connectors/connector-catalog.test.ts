import { expect, test } from 'vitest';
import { CONNECTOR_CATALOG, catalogConnector } from './connector-catalog.ts';

/** As imports compare them. */
const endpointOf = (url: string) => url.toLowerCase().replace(/\/+$/, '');

test('holds each connector once, with all that connecting it takes', () => {
  const remote = CONNECTOR_CATALOG.filter(({ transport }) => transport === 'remote');
  expect(new Set(CONNECTOR_CATALOG.map(({ id }) => id)).size).toBe(CONNECTOR_CATALOG.length);
  expect(new Set(remote.map(({ url }) => endpointOf(url))).size).toBe(remote.length);
  for (const entry of CONNECTOR_CATALOG) {
    expect(entry.id).toMatch(/^[a-z\d-]{1,33}$/);
    expect(entry.url, entry.id).toMatch(entry.transport === 'local' ? /^$/ : /^https:\/\/[^?#@]+$/);
    expect(Boolean(entry.command && entry.binary), entry.id).toBe(entry.transport === 'local');
    expect(Boolean(entry.apiKey), entry.id).toBe(entry.auth === 'api-key');
    expect(entry.evidence.length, entry.id).toBeGreaterThan(0);
  }
});

test('finds a connector by its exact id', () => {
  expect(catalogConnector('github')?.name).toBe('GitHub');
  expect(catalogConnector('GitHub')).toBeUndefined();
});
