import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { AgentService } from '../../services/agent/agent-service.ts';
import type { DocumentToolkit } from '../../services/documents/toolkit.ts';
import { ServiceEmitter } from '../../services/log/service-emitter.ts';
import type { SkillsService } from '../../services/skills/skills-service.ts';
import { OnDemand } from '../on-demand.ts';
import type { AgentServices } from './create-agent.ts';

export interface LocalAgentServices extends Omit<AgentServices, 'skills' | 'documents'> {
  readonly skills: Pick<OnDemand<SkillsService>, 'load'>;
  readonly documents: Pick<OnDemand<DocumentToolkit>, 'load'>;
}

/** The agents of this computer. Their code would hold up the first window: it loads when needed. */
export class LocalAgent extends OnDemand<AgentService> {
  /** What the agents tell, whenever they come. */
  readonly events: ServiceEmitter<AgentEvent>;

  constructor(services: LocalAgentServices) {
    const events = new ServiceEmitter<AgentEvent>();
    super(
      async () => {
        const [skills, documents] = await Promise.all([
          services.skills.load(),
          services.documents.load(),
        ]);
        const { createAgent } = await import('./create-agent.ts');
        return createAgent({ ...services, skills, documents }, events);
      },
      agent => agent.shutdown(),
    );
    this.events = events;
  }
}
