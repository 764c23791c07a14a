import type {
  DesktopOptions,
  HostBridgeHandle,
  HostBridgeOptions,
} from '../../services/host-bridge/host-bridge.ts';
import { log } from '../../services/log/log.ts';
import type { BridgeEndpoint } from '../../services/sandbox/host-endpoints.ts';
import { OnDemand } from '../on-demand.ts';
import type { LoadTools } from './agent-tools.ts';
import { LOOPBACK } from './host-services.ts';

export interface ConnectorGateway {
  readonly handleRequest: NonNullable<HostBridgeOptions['connectorRequest']>;
}

/** Knows what the chats at work are allowed to do. */
export interface CommandJudge {
  readonly approvals: { allowsUnaskedLine(line: string): boolean };
}

export function createBridge(
  connectors: ConnectorGateway,
  agent: () => CommandJudge | undefined,
  desktop: () => Promise<DesktopOptions | undefined>,
  tools: readonly LoadTools[],
): OnDemand<HostBridgeHandle> {
  return new OnDemand(
    async () => {
      // The protocol's package takes longer to load than the start of the application may.
      const { startHostBridge } = await import('../../services/host-bridge/bridge-server.ts');
      const [registrations, desktopTools] = await Promise.all([
        Promise.all(tools.map(load => load())),
        desktop(),
      ]);
      const bridge = await startHostBridge({
        host: LOOPBACK,
        log,
        desktop: desktopTools,
        connectorRequest: (request, response) => connectors.handleRequest(request, response),
        allowsUnaskedLine: line => agent()?.approvals.allowsUnaskedLine(line) ?? false,
        registerTools(...session) {
          for (const register of registrations) register(...session);
        },
      });
      log(`host bridge on ${bridge.url}`);
      return bridge;
    },
    service => service.close(),
  );
}

export function bridgeEndpoint(bridge: HostBridgeHandle): BridgeEndpoint {
  const { origin, hostname, port } = new URL(bridge.url);
  return {
    url: origin,
    host: hostname,
    port: Number(port),
    issueSessionToken: key => bridge.issueSessionToken(key),
    revokeSessionToken: key => bridge.revokeSessionToken(key),
    allowCommand: line => bridge.allowCommand(line),
    folderOf: toolSession => bridge.folderOf(toolSession),
  };
}
