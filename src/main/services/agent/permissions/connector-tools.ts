import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import { connectorServer } from '../../opencode/config/connector-names.ts';
import type { AgentOptions } from '../agent-options.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';

export interface ConnectorCall {
  readonly connector: ConnectorEntry;
  /** What the connector itself calls the tool. */
  readonly operation: string;
}

/** Of the agents' context. */
export interface ConnectorsInUse {
  readonly env: Pick<RunningEnvironment, 'connectorIds'> | null;
  readonly options: Pick<AgentOptions, 'connectors'>;
}

/**
 * The connector behind a tool of the engine. Where the name fits two connectors we can't tell whose
 * tool it is, and so it is nobody's.
 */
export function connectorForTool(
  { env, options }: ConnectorsInUse,
  tool: string,
): ConnectorCall | undefined {
  if (!env || !tool.startsWith('connector_')) return undefined;
  const { connectorIds } = env;
  const owners = Object.keys(connectorIds)
    .map(id => ({ id, prefix: `${connectorServer(id, connectorIds)}_` }))
    .filter(({ prefix }) => tool.startsWith(prefix));
  const [owner] = owners;
  if (!owner || owners.length > 1) return undefined;
  const operation = tool.slice(owner.prefix.length);
  const connector = options.connectors().find(({ id }) => id === owner.id);
  return connector && operation !== '' ? { connector, operation } : undefined;
}
