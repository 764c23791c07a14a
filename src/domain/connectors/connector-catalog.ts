/** The connectors that the user can add without typing an address. */
import type { ConnectorEntry } from '../settings/settings-document.ts';

/** In the order in which the catalogue shows them. */
export const CONNECTOR_CATEGORIES = [
  'productivity',
  'development',
  'data',
  'ai',
  'communication',
  'design',
  'devops',
  'finance',
  'other',
] as const;

export type ConnectorCategory = (typeof CONNECTOR_CATEGORIES)[number];

/** Where the user's key travels on every request. */
export interface ConnectorApiKeySpec {
  readonly placement: 'header' | 'query';
  readonly name: string;
  readonly prefix?: string;
  /** Other headers under which other programs keep the same key. */
  readonly aliases?: readonly string[];
  readonly optional?: true;
}

export interface ConnectorCatalogEntry {
  readonly id: string;
  readonly name: string;
  readonly category: ConnectorCategory;
  readonly description: { readonly ru: string; readonly en: string };
  /** Started by the engine as a command, or reached at the provider's address. */
  readonly transport: 'local' | 'remote';
  readonly auth: ConnectorEntry['auth'];
  /** Empty for a local one. */
  readonly url: string;
  /** The day on which the sources were last read. */
  readonly checkedAt: string;
  readonly source: string;
  readonly evidence: readonly string[];
  readonly command?: readonly string[];
  /** The program of the same server where it is installed ahead of time. */
  readonly binary?: string;
  readonly apiKey?: ConnectorApiKeySpec;
  /** The sign-in may name the published description of this application as its client. */
  readonly oauthClient?: 'metadata';
}

const REFERENCE_SERVERS = 'https://github.com/modelcontextprotocol/servers';
const LOCAL = { transport: 'local', auth: 'none', url: '', checkedAt: '2026-10-26' } as const;

export const CONNECTOR_CATALOG: readonly ConnectorCatalogEntry[] = [
  {
    ...LOCAL,
    id: 'filesystem',
    name: 'Filesystem',
    category: 'development',
    description: {
      ru: 'Файлы и каталоги в разрешённых папках',
      en: 'Read, write, and search local files with sandboxed directory access.',
    },
    source: REFERENCE_SERVERS,
    evidence: [`${REFERENCE_SERVERS}/tree/main/src/filesystem`],
    command: ['npx', '--yes', '@modelcontextprotocol/server-filesystem@2.0.1'],
    binary: 'mcp-server-filesystem',
  },
  {
    ...LOCAL,
    id: 'memory',
    name: 'Memory',
    category: 'ai',
    description: {
      ru: 'Локальный граф памяти',
      en: 'A persistent knowledge graph the assistant can read and write across sessions.',
    },
    source: REFERENCE_SERVERS,
    evidence: [`${REFERENCE_SERVERS}/tree/main/src/memory`],
    command: ['npx', '--yes', '@modelcontextprotocol/server-memory@2.0.0'],
    binary: 'mcp-server-memory',
  },
  {
    ...LOCAL,
    id: 'sequentialthinking',
    name: 'Sequential Thinking',
    category: 'ai',
    description: {
      ru: 'Структурированные шаги рассуждения',
      en: 'A structured tool that helps the model think step-by-step before answering.',
    },
    source: REFERENCE_SERVERS,
    evidence: [`${REFERENCE_SERVERS}/tree/main/src/sequentialthinking`],
    command: ['npx', '--yes', '@modelcontextprotocol/server-sequential-thinking@2.0.0'],
    binary: 'mcp-server-sequential-thinking',
  },
];

export function catalogConnector(id: string): ConnectorCatalogEntry | undefined {
  return CONNECTOR_CATALOG.find(entry => entry.id === id);
}

/** Whether the engine reaches the connector through this application, which holds its keys. */
export function viaGateway(connector: ConnectorEntry): boolean {
  if (connector.hosted) return true;
  const { catalogId } = connector;
  return catalogId !== undefined && catalogConnector(catalogId)?.transport === 'remote';
}
