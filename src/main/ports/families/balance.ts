import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function balanceMethods({ balance }: Pick<PortContext, 'balance'>): PortHandlers<'balance'> {
  return {
    'balance.snapshot': async () => balance.current(),
    'balance.refresh': () => balance.refresh(),
  };
}
