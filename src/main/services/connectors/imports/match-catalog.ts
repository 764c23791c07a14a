/** Finds the service of our catalogue, and the user's key for it, in another application's definition. */
import { isConnectorApiKey } from '../../../../domain/connectors/connector-api-key.ts';
import {
  CONNECTOR_CATALOG,
  type ConnectorCatalogEntry,
} from '../../../../domain/connectors/connector-catalog.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import { expandEnv } from './expand-variables.ts';
import type { Variables } from './import-home.ts';
import type { ImportedServer } from './imported-server.ts';

export function matchCatalog(server: ImportedServer): ConnectorCatalogEntry | undefined {
  const { url, command, args = [] } = server;
  if (url !== undefined) {
    const endpoint = endpointOf(url);
    return CONNECTOR_CATALOG.find(
      entry =>
        entry.transport === 'remote' && endpoint !== null && endpointOf(entry.url) === endpoint,
    );
  }
  if (command === undefined) return undefined;
  const words = [command, ...args].map(word => word.trim());
  const program = words[0]
    ?.split(/[/\\]/)
    .at(-1)
    ?.replace(/\.(?:cmd|exe)$/i, '');
  return CONNECTOR_CATALOG.find(entry => {
    const name = entry.command?.at(-1)?.replace(/@[^@/]+$/, '');
    if (name === undefined) return false;
    return (
      entry.binary === program || words.some(word => word === name || word.startsWith(`${name}@`))
    );
  });
}

/** What two addresses of one service have in common. */
function endpointOf(address: string): string | null {
  const url = URL.parse(address);
  return url && `${url.protocol}//${url.host}${url.pathname.replace(/\/+$/, '')}`;
}

export function apiKeyOf(
  { apiKey: spec }: ConnectorCatalogEntry,
  server: ImportedServer,
  env: Variables,
): string | undefined {
  if (!spec || server.url === undefined) return undefined;
  if (spec.placement === 'query') {
    const parameter = URL.parse(server.url)?.searchParams.get(spec.name);
    return usableKey(parameter && expandEnv(parameter, env));
  }
  const value = headerValue([spec.name, ...(spec.aliases ?? [])], server, env);
  const { prefix = '' } = spec;
  const isPrefixed = value?.toLowerCase().startsWith(prefix.toLowerCase());
  return usableKey(isPrefixed ? value?.slice(prefix.length) : value);
}

function headerValue(
  names: readonly string[],
  { headers = {}, envHeaders = {}, bearerEnv }: ImportedServer,
  env: Variables,
): string | null | undefined {
  const wanted = names.map(name => name.toLowerCase());
  const isWanted = ([name]: readonly [string, string]) => wanted.includes(name.toLowerCase());
  const written = Object.entries(headers).find(isWanted);
  if (written) return expandEnv(written[1], env);
  const named = Object.entries(envHeaders).find(isWanted);
  if (named) return ownValue(env, named[1]);
  if (bearerEnv === undefined || wanted[0] !== 'authorization') return undefined;
  const token = ownValue(env, bearerEnv);
  return token && `Bearer ${token}`;
}

function usableKey(value: string | null | undefined): string | undefined {
  const key = value?.trim();
  return isConnectorApiKey(key) ? key : undefined;
}
