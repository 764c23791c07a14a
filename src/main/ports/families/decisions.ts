import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function decisionsMethods({
  chats: { decisions },
}: Pick<PortContext, 'chats'>): PortHandlers<'decisions'> {
  return {
    'decisions.snapshot': async () => decisions.snapshot(),
    'decisions.delegate': (decisionId, agentId) => decisions.delegate(decisionId, agentId),
  };
}
