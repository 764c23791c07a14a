import { CONNECTORS_MAX, type ConnectorEntry } from '../../../domain/settings/settings-document.ts';

type Connectors = readonly ConnectorEntry[];

/**
 * The connectors to store when a page saves its list. It may add addresses and switch any connector
 * on or off; what was imported, and whether a connector is connected, only the main process knows.
 */
export function connectorsToStore(saved: Connectors, stored: Connectors = []): Connectors {
  const imported = new Map(
    stored.filter(({ hosted }) => hosted).map(connector => [connector.id, connector]),
  );
  const kept = saved.flatMap(connector => {
    const own = imported.get(connector.id);
    imported.delete(connector.id);
    if (own) return [{ ...own, enabled: connector.enabled }];
    return connector.hosted ? [] : [withStoredStatus(connector, stored)];
  });
  return [...kept, ...imported.values()].slice(0, CONNECTORS_MAX);
}

function withStoredStatus(connector: ConnectorEntry, stored: Connectors): ConnectorEntry {
  const { catalogId } = connector;
  if (catalogId === undefined) return connector;
  const known = stored.find(entry => entry.catalogId === catalogId);
  return { ...connector, status: known?.status ?? 'unknown' };
}
