/** What becomes of one definition: a service of our catalogue, one run or reached as it stands, or nothing. */
import { hash } from 'node:crypto';
import type { ConnectorCatalogEntry } from '../../../../domain/connectors/connector-catalog.ts';
import type {
  ConnectorImportItem,
  HostedServer,
  ImportSource,
} from '../../../../domain/connectors/connector-imports.ts';
import { expandEnv, hasReference } from './expand-variables.ts';
import { hostedCommand, hostedHttp, ImportProblem, type ImportValues } from './hosted-server.ts';
import type { Variables } from './import-home.ts';
import type { ImportedServer } from './imported-server.ts';
import { apiKeyOf, matchCatalog } from './match-catalog.ts';

type Named = Pick<ConnectorImportItem, 'key' | 'source' | 'name'>;

export interface ClassifiedServer {
  readonly item: ConnectorImportItem;
  /** The user's key for a service of the catalogue. */
  readonly apiKey?: string | undefined;
  readonly server?: HostedServer;
}

export function classifyServer(
  server: ImportedServer,
  named: Named,
  env: Variables,
): ClassifiedServer {
  const values = { env, expand: expansionOf(named.source, env) };
  const entry = matchCatalog(server);
  if (entry) return catalogued(entry, server, named, values);
  if (server.url === undefined && server.command === undefined) return unsupported(named);
  if (server.url === undefined) return hosted(named, () => hostedCommand(server, values));
  const url = URL.parse(server.url);
  if (!url && !hasReference(server.url)) return unsupported(named);
  if (url && !/^https?:$/.test(url.protocol)) return unsupported(named);
  if (url && isPlain(url, server)) return { item: { ...named, kind: 'url', url: url.href } };
  return hosted(named, () => hostedHttp(server, values));
}

/** Codex takes the texts of its settings literally. */
function expansionOf(source: ImportSource, env: Variables): ImportValues['expand'] {
  return source === 'codex' ? text => text : text => expandEnv(text, env);
}

function catalogued(
  entry: ConnectorCatalogEntry,
  server: ImportedServer,
  named: Named,
  values: ImportValues,
): ClassifiedServer {
  const item = { ...named, kind: 'catalog', catalogId: entry.id } as const;
  if (entry.auth !== 'api-key') return { item };
  const apiKey = apiKeyOf(entry, server, values.env);
  if (apiKey === undefined && !entry.apiKey?.optional && hasHeaders(server)) {
    // The other application gets in with its headers, and so do we.
    const asItStands = hosted(named, () => hostedHttp(server, values));
    if (asItStands.server) return asItStands;
  }
  return { item: { ...item, hasKey: apiKey !== undefined }, apiKey };
}

function hosted(named: Named, build: () => HostedServer): ClassifiedServer {
  try {
    const server = build();
    const connectorId = hostedConnectorId(named.key);
    if (server.transport === 'stdio') {
      return { item: { ...named, kind: 'hosted', hosted: 'command', connectorId }, server };
    }
    const { origin, pathname } = new URL(server.url);
    const url = `${origin}${pathname}`;
    return { item: { ...named, kind: 'hosted', hosted: 'http', url, connectorId }, server };
  } catch (error) {
    if (error instanceof ImportProblem) return unsupported(named, error.problem);
    throw error;
  }
}

function unsupported(named: Named, problem: 'env' | 'invalid' = 'invalid'): ClassifiedServer {
  return { item: { ...named, kind: 'unsupported', problem } };
}

/** The address is all there is to it: it holds no secret and needs none. */
function isPlain(url: URL, server: ImportedServer): boolean {
  const hasParts = Boolean(url.username || url.password || url.search || url.hash);
  return !hasParts && !hasReference(server.url ?? '') && !hasHeaders(server);
}

function hasHeaders({ headers = {}, envHeaders = {}, bearerEnv }: ImportedServer): boolean {
  return Object.keys({ ...headers, ...envHeaders }).length > 0 || bearerEnv !== undefined;
}

/** The same for the same definition, so that importing it again replaces it. */
function hostedConnectorId(key: string): string {
  return `imported_${hash('sha256', key).slice(0, 24)}`;
}
