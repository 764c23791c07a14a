/** What the import shows of the tool servers that other agent applications know. */
import { catalogConnector } from '../../domain/connectors/connector-catalog.ts';
import type {
  ConnectorImportItem,
  ConnectorImports,
  ImportSource,
} from '../../domain/connectors/connector-imports.ts';
import type { ConnectorEntry } from '../../domain/settings/settings-document.ts';
import type { TextKey, Translator } from '../texts/translator.ts';

export const IMPORT_APPS = ['claude', 'codex'] as const;
export type ImportApp = (typeof IMPORT_APPS)[number];

const IMPORT_SOURCE_TEXTS = {
  'claude-code': 'import.source.claudeCode',
  'claude-desktop': 'import.source.claudeDesktop',
  codex: 'import.source.codex',
} as const satisfies Record<ImportSource, TextKey>;

const IMPORT_APP_SOURCES: Readonly<Record<ImportApp, readonly ImportSource[]>> = {
  claude: ['claude-code', 'claude-desktop'],
  codex: ['codex'],
};

export interface ImportRow {
  readonly key: string;
  readonly title: string;
  readonly subtitle?: string | undefined;
  readonly source: string;
  /** Why it can't be picked. */
  readonly blocked?: string | undefined;
  /** What importing it does. */
  readonly note?: string | undefined;
}

export interface ImportRows {
  readonly sources: readonly {
    readonly label: string;
    readonly found: boolean;
    readonly unreadable: boolean;
  }[];
  readonly rows: readonly ImportRow[];
}

type Connectors = readonly ConnectorEntry[];

export function importScanForApp(scan: ConnectorImports, app: ImportApp): ConnectorImports {
  const isOfApp = ({ source }: { readonly source: ImportSource }) =>
    IMPORT_APP_SOURCES[app].includes(source);
  return { sources: scan.sources.filter(isOfApp), items: scan.items.filter(isOfApp) };
}

export function importSourceRows(
  scan: ConnectorImports,
  connectors: Connectors,
  t: Translator,
): ImportRows {
  return {
    sources: scan.sources.map(({ source, status }) => ({
      label: t(IMPORT_SOURCE_TEXTS[source]),
      found: status === 'found',
      unreadable: status === 'unreadable',
    })),
    rows: scan.items.map(item => ({
      key: item.key,
      source: t(IMPORT_SOURCE_TEXTS[item.source]),
      ...factsOf(item, connectors, t),
    })),
  };
}

function factsOf(
  item: ConnectorImportItem,
  connectors: Connectors,
  t: Translator,
): Omit<ImportRow, 'key' | 'source'> {
  const { kind, name, url, hosted, connectorId, problem = 'invalid' } = item;
  const here = (isHere: boolean) => (isHere ? t('settings.connectors.importHere') : undefined);
  if (kind === 'catalog') {
    const facts = catalogueFacts(item, here(isConnected(connectors, item.catalogId)), t);
    if (facts) return facts;
  }
  if (kind === 'url' && url !== undefined) {
    const isKnown = connectors.some(own => own.catalogId === undefined && own.url === url);
    return {
      title: name,
      subtitle: url,
      blocked: here(isKnown),
      note: t('settings.connectors.importUrl'),
    };
  }
  if (kind === 'hosted' && connectorId !== undefined) {
    const isCommand = hosted === 'command';
    return {
      title: name,
      subtitle: url,
      blocked: here(isConnected(connectors, connectorId)),
      note: t(
        isCommand ? 'settings.connectors.importCommand' : 'settings.connectors.importHeaders',
      ),
    };
  }
  return { title: name, blocked: t(`settings.connectors.importProblem.${problem}`) };
}

function catalogueFacts(
  { name, catalogId = '', hasKey = false }: ConnectorImportItem,
  here: string | undefined,
  t: Translator,
): Omit<ImportRow, 'key' | 'source'> | null {
  const entry = catalogConnector(catalogId);
  if (!entry) return null;
  const lacksKey = entry.auth === 'api-key' && !entry.apiKey?.optional && !hasKey;
  const isSameName = entry.name.toLowerCase() === name.toLowerCase();
  const note = () => {
    if (entry.auth === 'oauth') return 'settings.connectors.importOauth';
    return hasKey ? 'settings.connectors.importKey' : 'settings.connectors.importCatalog';
  };
  return {
    title: isSameName ? entry.name : `${entry.name} (${name})`,
    subtitle: entry.description[t.language],
    blocked: here ?? (lacksKey ? t('settings.connectors.importNoKey') : undefined),
    note: t(note()),
  };
}

function isConnected(connectors: Connectors, id: string | undefined): boolean {
  const own = connectors.find(connector => connector.id === id);
  return own?.enabled === true && own.status === 'connected';
}

/** How many connectors the list would grow by. */
export function newConnectorSlots(
  items: readonly ConnectorImportItem[],
  connectors: Connectors,
): number {
  const ids = new Set<string | undefined>(connectors.map(({ id }) => id));
  const addresses = new Set<string | undefined>(
    connectors.filter(({ catalogId }) => catalogId === undefined).map(({ url }) => url),
  );
  const before = ids.size + addresses.size;
  for (const { kind, catalogId, connectorId, url } of items) {
    if (kind === 'catalog') ids.add(catalogId);
    if (kind === 'hosted') ids.add(connectorId);
    if (kind === 'url') addresses.add(url);
  }
  return ids.size + addresses.size - before;
}
