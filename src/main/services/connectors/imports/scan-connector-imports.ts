/** Looks for the tool servers that the user has set up in other agent applications. */
import type {
  ConnectorImportItem,
  ConnectorImportScan,
  ConnectorImports,
  HostedServer,
} from '../../../../domain/connectors/connector-imports.ts';
import { classifyServer } from './classify-server.ts';
import {
  type ConfigFile,
  connectorConfigPaths,
  type ImportHome,
  runningHome,
} from './import-home.ts';
import { displayNames, importKeys } from './import-names.ts';
import type { ImportedServer } from './imported-server.ts';
import { readServers } from './read-servers.ts';

export interface ScanOptions {
  /** Reads only the file that the item is from, and reads it anew. */
  readonly importKey?: string;
}

export async function scanConnectorImports(
  { importKey }: ScanOptions = {},
  home: ImportHome = runningHome(),
): Promise<ConnectorImportScan> {
  const sources: ConnectorImports['sources'][number][] = [];
  const items: ConnectorImportItem[] = [];
  const apiKeys = new Map<string, string>();
  const servers = new Map<string, HostedServer>();
  for (const config of connectorConfigPaths(home)) {
    const { source } = config;
    if (importKey !== undefined && importKey.split(':')[0] !== source) continue;
    const found = await read(config, importKey !== undefined);
    if (typeof found === 'string') {
      sources.push({ source, status: found });
      continue;
    }
    sources.push({ source, status: 'found' });
    const keys = importKeys(source, found);
    const names = displayNames(found);
    for (const [index, definition] of found.entries()) {
      const key = keys[index] ?? '';
      const named = { key, source, name: names[index] ?? '' };
      const { item, apiKey, server } = classifyServer(definition, named, home.env);
      items.push(item);
      if (apiKey !== undefined) apiKeys.set(key, apiKey);
      if (server) servers.set(key, server);
    }
  }
  return { scan: { sources, items }, apiKeys, servers };
}

/** What the file says may hold secrets, and so may the failure to read it: it is told nowhere. */
async function read(
  config: ConfigFile,
  revalidate: boolean,
): Promise<readonly ImportedServer[] | 'missing' | 'unreadable'> {
  try {
    return (await readServers(config, revalidate)) ?? 'missing';
  } catch {
    return 'unreadable';
  }
}
