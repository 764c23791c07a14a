/** What an environment shows to the services of this computer. All of it ends with the environment. */
import { viaGateway } from '../../../../domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { ownValue } from '../../../../shared/unknown-values.ts';
import { selectedConnectors } from '../../opencode/config/tool-servers.ts';
import type { AgentOptions } from '../agent-options.ts';
import type { RunningEnvironment } from './running-environment.ts';

/** One token of the host bridge serves all chats of the environment. */
export const BRIDGE_SESSION = '*';

export type ServiceTokens = Pick<RunningEnvironment, 'relayToken' | 'egressToken'>;

/** Each of them is to run, whatever becomes of the others. */
export function revocations(
  { connectorGrants, egress, relay, hostBridge }: AgentOptions,
  { relayToken, egressToken }: ServiceTokens,
): readonly (() => void)[] {
  return [
    () => connectorGrants?.revokeAll(),
    () => egressToken !== null && egress()?.unregister(egressToken),
    () => relay()?.revoke(relayToken),
    () => hostBridge()?.revokeSessionToken(BRIDGE_SESSION),
  ];
}

/** With a token for every connector that the task reaches through this application. */
export function gatewayTokens(
  { connectorGrants }: Pick<AgentOptions, 'connectorGrants'>,
  connectors: readonly ConnectorEntry[],
  settings: TaskSettings,
  issued: Readonly<Record<string, string>> = {},
): Readonly<Record<string, string>> {
  if (!connectorGrants) return issued;
  const missing = selectedConnectors(connectors, settings)
    .filter(connector => viaGateway(connector) && ownValue(issued, connector.id) === undefined)
    .map(({ id }) => [id, connectorGrants.issue(id)]);
  return { ...issued, ...Object.fromEntries(missing) };
}
