import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { singleFlight } from '../../../shared/single-flight.ts';
import type { AgentService } from '../../services/agent/agent-service.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { BalanceService } from '../../services/router/balance-service.ts';
import type { SandboxManager } from '../../services/sandbox/sandbox-manager.ts';
import { ServiceEmitter } from '../../services/service-emitter.ts';
import type { Store } from '../../services/store/store.ts';
import type { Account } from '../account/account.ts';
import type { HostServices } from '../host-services/host-services.ts';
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
export class LocalAgent {
  /** Once for all who need them; a failure is tried again by the next caller. */
  readonly load: () => Promise<AgentService>;
  /** What the agents tell, whenever they come. */
  readonly events = new ServiceEmitter<AgentEvent>();
  #running: AgentService | undefined;
  #isClosed = false;

  constructor(services: AgentServices) {
    this.load = singleFlight(async () => {
      const { createAgent } = await import('./create-agent.ts');
      if (this.#isClosed) throw new Error('application-closing');
      this.#running = createAgent(services, this.events);
      return this.#running;
    });
  }

  /** Undefined until they were needed: nothing of theirs can be at work then. */
  get running(): AgentService | undefined {
    return this.#running;
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    await this.#running?.shutdown();
  }
}
