/** The tool servers that the engine starts as commands or reaches at an address. */
import { viaGateway } from '../../../../domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import { connectorServer } from './connector-names.ts';
import type {
  ConnectorNames,
  EngineConfigInput,
  EngineMcpEntry,
  LocalMcpEntry,
  LocalMcpSpec,
  RemoteMcpEntry,
} from './engine-config.ts';
import { isHttpUrl } from './engine-config.ts';

/** An action outside the sandbox waits ten minutes for the user, and then has a minute to happen. */
const HOST_MCP_TIMEOUT_MS = 11 * 60_000;
const BROKERED_CONNECTOR_TIMEOUT_MS = 3 * 60_000;
const DIRECT_CONNECTOR_TIMEOUT_MS = 15_000;

export function toolServers(
  input: EngineConfigInput,
  names: ConnectorNames,
): Readonly<Record<string, EngineMcpEntry>> {
  const { settings, hostBridge, localMcp, connectors } = input;
  return Object.fromEntries<EngineMcpEntry>([
    ...localMcp.map(spec => [spec.id, localMcpConfig(spec)] as const),
    ...(hostBridge && usesHostTools(input) ? [['host', hostServer(hostBridge)] as const] : []),
    ...selectedConnectors(connectors, settings).flatMap(connector => {
      const server = connectorEntry(connector, input);
      return server ? [[connectorServer(connector.id, names), server] as const] : [];
    }),
  ]);
}

/** Those that are switched on and that the task may use. */
export function selectedConnectors(
  connectors: readonly ConnectorEntry[],
  { tools }: TaskSettings,
): readonly ConnectorEntry[] {
  return connectors.filter(({ id, enabled }) => enabled && tools.connectors.includes(id));
}

export function localMcpConfig({ command, environment }: LocalMcpSpec): LocalMcpEntry {
  return {
    type: 'local',
    command: [...command],
    enabled: true,
    ...(environment && { environment: { ...environment } }),
  };
}

function usesHostTools({ liveSettings, settings: { tools } }: EngineConfigInput): boolean {
  return liveSettings || tools.computerUse || tools.browser || tools.servers !== false;
}

function hostServer({ url, token }: Bridge): RemoteMcpEntry {
  return ownServer(`${url.replace(/\/+$/, '')}/mcp`, token, HOST_MCP_TIMEOUT_MS);
}

type Bridge = NonNullable<EngineConfigInput['hostBridge']>;

/** Null for a connector that can't be reached, or that the engine starts as a command. */
function connectorEntry(
  connector: ConnectorEntry,
  { connectorGateway }: EngineConfigInput,
): RemoteMcpEntry | null {
  const { id, catalogId, url } = connector;
  if (viaGateway(connector)) {
    const token = ownValue(connectorGateway?.tokens, id);
    if (!connectorGateway || !token) return null;
    const address = `${connectorGateway.url}/connectors/${id}`;
    return ownServer(address, token, BROKERED_CONNECTOR_TIMEOUT_MS);
  }
  if (catalogId || !isHttpUrl(url)) return null;
  return { type: 'remote', url, enabled: true, timeout: DIRECT_CONNECTOR_TIMEOUT_MS };
}

function ownServer(url: string, token: string, timeout: number): RemoteMcpEntry {
  const headers = { Authorization: `Bearer ${token}` };
  return { type: 'remote', url, enabled: true, headers, oauth: false, timeout };
}
