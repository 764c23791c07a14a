import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { AgentService } from '../../services/agent/agent-service.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { BalanceService } from '../../services/router/balance-service.ts';
import type { SandboxManager } from '../../services/sandbox/sandbox-manager.ts';
import { ServiceEmitter } from '../../services/service-emitter.ts';
import type { Store } from '../../services/store/store.ts';
import type { Account } from '../account/account.ts';
import type { HostServices } from '../host-services/host-services.ts';
import { OnDemand } from '../on-demand.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface AgentServices {
  readonly platform: Pick<ShellPlatform, 'packaged'>;
  readonly store: Store;
  readonly settings: Pick<SettingsService, 'doc'>;
  readonly account: Pick<Account, 'key'>;
  readonly catalog: Pick<CatalogService, 'list'>;
  readonly balance: Pick<BalanceService, 'current' | 'refresh'>;
  readonly sandbox: Pick<SandboxManager, 'ensure' | 'assertAvailable'>;
  readonly hostServices: HostServices;
  /** The folder of the opened profile. */
  readonly userData: string;
}

/** The agents of this computer. Their code would hold up the first window: it loads when needed. */
export class LocalAgent extends OnDemand<AgentService> {
  /** What the agents tell, whenever they come. */
  readonly events: ServiceEmitter<AgentEvent>;

  constructor(services: AgentServices) {
    const events = new ServiceEmitter<AgentEvent>();
    super(
      async () => (await import('./create-agent.ts')).createAgent(services, events),
      agent => agent.shutdown(),
    );
    this.events = events;
  }
}
