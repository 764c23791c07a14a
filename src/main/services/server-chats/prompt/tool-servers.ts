/** Whether a server has the tools that a task counts on, and nothing else under their names. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { canonicalJson } from '../../../../shared/canonical-json.ts';
import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import type { RemoteConnections } from '../../servers/connections/remote-connections.ts';
import type { RemoteBinding } from '../journal-records.ts';

/** A connector of this computer that the server was given. */
const PUBLISHED = /^[0-9a-f]{32}$/;
const BROWSER = 'browser';

export async function assertToolServers(
  connections: Pick<RemoteConnections, 'directControl'>,
  { connectionId, directory, environmentId }: RemoteBinding,
  { v2 }: Pick<RemoteClients, 'v2'>,
  { browser, connectors }: TaskSettings['tools'],
): Promise<void> {
  if (!browser && connectors.length === 0) return;
  const published = environmentId === null ? connectors.filter(id => PUBLISHED.test(id)) : [];
  if (published.length > 0) {
    const payload = { directory, ids: published };
    await connections.directControl(connectionId, directory, 'connectors.prepare', payload);
  }
  const [status, global, local] = await Promise.all([
    v2.mcp.status({ directory }),
    v2.global.config.get(),
    v2.config.get({ directory }),
  ]);

  const names = connectors.map(connectorServerName);
  const isConnected = (name: string) => ownValue(status.data, name)?.status === 'connected';
  if (status.error || !status.data || !names.every(isConnected)) {
    throw new VerdalError('remote-connector-unavailable');
  }
  if (browser && !isConnected(BROWSER)) throw new VerdalError('remote-browser-unavailable');
  // The engine joins the names of servers and tools, so these would pass for tools of the connector.
  const isAmbiguous = (entry: string) =>
    !names.includes(entry) && names.some(name => entry.startsWith(`${name}_`));
  if (Object.keys(status.data).some(isAmbiguous)) {
    throw new VerdalError('remote-connector-namespace-conflict');
  }

  if (global.error || local.error) throw new VerdalError('remote-connector-config-unconfirmed');
  const compared = connectors.filter(id => !published.includes(id)).map(connectorServerName);
  for (const name of browser ? [...compared, BROWSER] : compared) {
    const isSame =
      canonicalJson(entryOf(global.data, name)) === canonicalJson(entryOf(local.data, name));
    if (!isSame) throw new VerdalError('remote-connector-config-overridden');
  }
}

function connectorServerName(id: string): string {
  return `connector_${id}`;
}

function entryOf(config: unknown, name: string): unknown {
  const servers = isRecord(config) ? config.mcp : undefined;
  return isRecord(servers) ? ownValue(servers, name) : undefined;
}
