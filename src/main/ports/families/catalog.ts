import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function catalogMethods({ catalog }: Pick<PortContext, 'catalog'>): PortHandlers<'catalog'> {
  return {
    'catalog.list': async () => catalog.list(),
    'catalog.refresh': () => catalog.refresh(true),
  };
}
