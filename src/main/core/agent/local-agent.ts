import { singleFlight } from '../../../shared/single-flight.ts';
import type { AgentService } from '../../services/agent-service/agent-service.ts';
import type { PortContext } from '../port-context.ts';

export type AgentServices = Pick<
  PortContext,
  | 'platform'
  | 'store'
  | 'settings'
  | 'sandbox'
  | 'hostServices'
  | 'catalog'
  | 'balance'
  | 'userData'
> & { readonly account: Pick<PortContext['account'], 'key'> };

/** The agents of this computer. Their code would hold up the first window, and loads after it. */
export class LocalAgent {
  /** Once for all who need them; a failure is tried again by the next caller. */
  readonly load: () => Promise<AgentService>;
  #running: AgentService | undefined;
  #isClosed = false;

  constructor(services: AgentServices) {
    this.load = singleFlight(async () => {
      const { createAgent } = await import('./create-agent.ts');
      if (this.#isClosed) throw new Error('application-closing');
      this.#running = createAgent(services);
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
