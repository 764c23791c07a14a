/** What the engine's configuration is built from at the start of an environment. */
import {
  heldBackServers,
  type IsInstalled,
} from '../../../../domain/language-tools/language-tools.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { sanitizeIds } from '../../opencode/config/connector-names.ts';
import type { EngineConfigInput } from '../../opencode/config/engine-config.ts';
import { DEFAULT_SYSTEM_PROMPT } from '../../opencode/prompts/default-system-prompt.ts';
import type {
  BridgeEndpoint,
  EgressEndpoint,
  RelayEndpoint,
} from '../../sandbox/host-endpoints.ts';
import type { HostServiceName, SandboxDriver, ServiceRoute } from '../../sandbox/sandbox-driver.ts';
import type { AgentOptions } from '../agent-options.ts';
import { type MemoryScopes, toolFolders } from './environment-folders.ts';
import { BRIDGE_SESSION, gatewayTokens } from './environment-tokens.ts';
import { localToolServers } from './task-tool-servers.ts';

/** The running services of this computer. */
export interface EnvironmentEndpoints {
  readonly relay: RelayEndpoint;
  readonly egress: EgressEndpoint | null;
  readonly hostBridge: BridgeEndpoint | null;
}

export interface ConfigOrder {
  readonly settings: TaskSettings;
  readonly scopes: MemoryScopes;
  readonly isInstalled: IsInstalled;
}

/** Issues the tokens that the configuration holds. */
export function environmentConfig(
  options: AgentOptions,
  { settings, scopes, isInstalled }: ConfigOrder,
  { relay, hostBridge: bridge }: EnvironmentEndpoints,
  driver: SandboxDriver,
): EngineConfigInput {
  const connectors = options.connectors();
  const connectorIds = sanitizeIds(connectors.map(({ id }) => id));
  const folders = toolFolders(options, driver, settings, scopes);
  const hostBridge = bridge && {
    url: addressInside(driver, 'bridge', bridge),
    token: bridge.issueSessionToken(BRIDGE_SESSION),
  };
  return {
    routerOrigin: addressInside(driver, 'relay', relay),
    models: options.models(),
    settings,
    connectors,
    connectorIds,
    connectorGateway: hostBridge && {
      url: hostBridge.url,
      tokens: gatewayTokens(options, connectors, settings),
    },
    hostBridge,
    localMcp: localToolServers(options, { driver, settings, folders, connectors, connectorIds }),
    instructionsPath: null,
    systemPrompt: DEFAULT_SYSTEM_PROMPT,
    grantedRoots: folders,
    agents: options.agents(),
    liveSettings: true,
    heldBackServers: heldBackServers(settings, options.languageConsent(), isInstalled),
  };
}

/** Where the engine finds a service of this computer. */
function addressInside(
  driver: SandboxDriver,
  service: HostServiceName,
  { port }: ServiceRoute,
): string {
  return driver.guestUrl?.(service) ?? `http://${driver.hostAddressForGuest()}:${port}`;
}
