/** What becomes of the list of connectors when a page saves its own. */
import type { ConnectorEntry } from '../../../domain/settings/settings-document.ts';

export type Connectors = readonly ConnectorEntry[];

/**
 * A page may add addresses and switch any connector on or off; what was imported, and whether a
 * connector is connected, only the main process knows.
 */
export function connectorsToStore(saved: Connectors, stored: Connectors): Connectors {
  const imported = new Map(
    stored.filter(({ hosted }) => hosted).map(connector => [connector.id, connector]),
  );
  const kept = saved.flatMap(connector => {
    const own = imported.get(connector.id);
    imported.delete(connector.id);
    if (own) return [{ ...own, enabled: connector.enabled }];
    return connector.hosted ? [] : [withStoredStatus(connector, stored)];
  });
  return [...kept, ...imported.values()];
}

function withStoredStatus(connector: ConnectorEntry, stored: Connectors): ConnectorEntry {
  const { catalogId } = connector;
  if (catalogId === undefined) return connector;
  const known = stored.find(entry => entry.catalogId === catalogId);
  return { ...connector, status: known?.status ?? 'unknown' };
}

/** Whether engines would notice no difference. */
export function sameConnectors(one: Connectors, other: Connectors): boolean {
  const seen = (connectors: Connectors) =>
    JSON.stringify(
      connectors.map(({ id, catalogId, url, enabled }) => [id, catalogId, url, enabled]),
    );
  return seen(one) === seen(other);
}

/** The stored connectors that are gone or off with the new list, and may still have a connection. */
export function deactivated(connectors: Connectors, stored: Connectors): Connectors {
  return stored.filter(({ id, catalogId, hosted, enabled }) => {
    const now = connectors.find(connector => connector.id === id);
    if (!now) return true;
    return !now.enabled && (enabled || catalogId !== undefined || hosted !== undefined);
  });
}
