/** What the page of connectors shows for a filter and a search. */

import { CONNECTOR_CATEGORIES } from '../../domain/connectors/catalog-entry.ts';
import {
  CONNECTOR_CATALOG,
  type ConnectorCatalogEntry,
  catalogConnector,
} from '../../domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../domain/settings/settings-document.ts';
import type { TextKey, UiLanguage } from '../texts/translator.ts';

export const CONNECTOR_FILTERS = ['all', 'installed', ...CONNECTOR_CATEGORIES] as const;
export type ConnectorFilter = (typeof CONNECTOR_FILTERS)[number];

type Connectors = readonly ConnectorEntry[];

export function installedConnectorFor(
  connectors: Connectors,
  { id }: Pick<ConnectorCatalogEntry, 'id'>,
): ConnectorEntry | undefined {
  return connectors.find(connector => connector.id === id || connector.catalogId === id);
}

/** Category by category, in the order of the catalogue. */
export function catalogMatches(
  filter: ConnectorFilter,
  connectors: Connectors,
  search: string,
  language: UiLanguage,
): readonly ConnectorCatalogEntry[] {
  const found = CONNECTOR_CATALOG.filter(entry => {
    const { name, description, category } = entry;
    const isShown =
      filter === 'installed'
        ? installedConnectorFor(connectors, entry) !== undefined
        : filter === 'all' || filter === category;
    return isShown && contains([name, description.ru, description.en], search, language);
  });
  return CONNECTOR_CATEGORIES.flatMap(category =>
    found.filter(entry => entry.category === category),
  );
}

/** Those that aren't of the catalogue. They belong to no category. */
export function customConnectorMatches(
  filter: ConnectorFilter,
  connectors: Connectors,
  search: string,
  language: UiLanguage,
): Connectors {
  if (filter !== 'all' && filter !== 'installed') return [];
  return connectors.filter(
    ({ id, catalogId, name, url }) =>
      catalogId === undefined && !catalogConnector(id) && contains([name, url], search, language),
  );
}

export function connectorFilterCount(filter: ConnectorFilter, connectors: Connectors): number {
  if (filter === 'all') return CONNECTOR_CATALOG.length;
  if (filter === 'installed') return connectors.length;
  return CONNECTOR_CATALOG.filter(({ category }) => category === filter).length;
}

/** How the user gets in. */
export function connectorAccessKey({
  transport,
  auth,
}: Pick<ConnectorCatalogEntry, 'transport' | 'auth'>): TextKey {
  if (transport === 'local') return 'settings.connectors.local';
  if (auth === 'oauth') return 'settings.connectors.browserAuth';
  return auth === 'api-key' ? 'settings.connectors.apiKey' : 'settings.connectors.noAuth';
}

function contains(texts: readonly string[], search: string, language: UiLanguage): boolean {
  const sought = search.trim().toLocaleLowerCase(language);
  return texts.join(' ').toLocaleLowerCase(language).includes(sought);
}
