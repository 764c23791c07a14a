/** Wires the services that environments need of this computer to the rest of the application. */
import { developmentSwitches } from '../../development-switches.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import { type FileJudge, type LoadTools, uiTools } from './agent-tools.ts';
import { createBinaryCheck } from './binary-check.ts';
import {
  bridgeEndpoint,
  type CommandJudge,
  type ConnectorGateway,
  createBridge,
} from './bridge.ts';
import {
  type DesktopJudge,
  type DesktopServices,
  desktopOptions,
  releaseDesktop,
} from './desktop-control.ts';
import { Gateways } from './gateways.ts';
import type { HostServices } from './host-services.ts';
import { EgressWiring } from './proxy.ts';
import { createRelay, type RelayListener, relayEndpoint } from './relay.ts';

export interface HostServicesOptions {
  readonly platform: Pick<ShellPlatform, 'appPath' | 'resourcesPath'> & DesktopServices['platform'];
  readonly settings: Pick<SettingsService, 'doc' | 'language'>;
  readonly auth: { routerUrl(): string };
  /** The user's router key while signed in. */
  readonly key: () => string | undefined;
  /** Built later than these services. */
  readonly agent: () => (RelayListener & CommandJudge & DesktopJudge & FileJudge) | undefined;
  readonly connectors: ConnectorGateway;
}

export function createHostServices(options: HostServicesOptions): HostServices {
  const { platform } = options;
  const { traceEvents } = developmentSwitches(process.env, platform.packaged);
  const relay = createRelay({ ...options, trace: traceEvents });
  const egress = new EgressWiring(options);
  const gateways = new Gateways(platform.os);
  const tools: LoadTools[] = [uiTools(options.agent)];
  const desktop = () => desktopOptions(options);
  const bridge = createBridge(options.connectors, options.agent, desktop, tools);
  return {
    ...createBinaryCheck(platform),
    async ensureServices() {
      const services = [relay, egress.service, bridge];
      const starts = await Promise.allSettled(services.map(service => service.load()));
      const failure = starts.find(start => start.status === 'rejected');
      if (failure) throw failure.reason;
    },
    addTools: load => tools.push(load),
    relay: () => gateways.before(relay.running ? relayEndpoint(relay.running) : null),
    egress: () => gateways.before(egress.endpoint()),
    hostBridge: () => gateways.before(bridge.running ? bridgeEndpoint(bridge.running) : null),
    onAgentEvent: event => releaseDesktop(bridge.running, event),
    repolicy: () => egress.repolicy(),
    closers: () => [
      { name: 'egress proxy', close: () => egress.service.close() },
      { name: 'router relay', close: () => relay.close() },
      ...gateways.closers(),
      { name: 'host bridge', close: () => bridge.close() },
    ],
  };
}
