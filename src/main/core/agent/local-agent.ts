import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { AgentService } from '../../services/agent/agent-service.ts';
import { ServiceEmitter } from '../../services/log/service-emitter.ts';
import { OnDemand } from '../on-demand.ts';
import type { AgentServices } from './create-agent.ts';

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
