/** The connectors that the user can add without typing an address. */
import type { ConnectorEntry } from '../settings/settings-document.ts';
import { CONNECTOR_CATALOG } from './catalog-entries.ts';
import type { ConnectorCatalogEntry } from './catalog-entry.ts';

export { CONNECTOR_CATALOG, type ConnectorCatalogEntry };

export function catalogConnector(id: string): ConnectorCatalogEntry | undefined {
  return CONNECTOR_CATALOG.find(entry => entry.id === id);
}

/** Whether the engine reaches the connector through this application, which holds its keys. */
export function viaGateway(connector: ConnectorEntry): boolean {
  if (connector.hosted) return true;
  const { catalogId } = connector;
  return catalogId !== undefined && catalogConnector(catalogId)?.transport === 'remote';
}
