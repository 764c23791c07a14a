import type { ConnectorEntry } from '../../../domain/settings-document.ts';
import { connectorServer } from '../opencode/config/connector-names.ts';
import type { AgentContext } from './agent-context.ts';

export interface ConnectorCall {
  readonly connector: ConnectorEntry;
  /** What the connector itself calls the tool. */
  readonly operation: string;
}

/**
 * The connector behind a tool of the engine. Where the name fits two connectors we can't tell whose
 * tool it is, and so it is nobody's.
 */
export function connectorForTool(
  { env, options }: AgentContext,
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
