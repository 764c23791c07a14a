/** The tasks that start by themselves on this computer. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function scheduledMethods({
  scheduler,
}: Pick<PortContext, 'scheduler'>): PortHandlers<'scheduled'> {
  return {
    'scheduled.list': async () => scheduler.list(),
    'scheduled.create': task => scheduler.create(task),
    'scheduled.update': (...change) => scheduler.update(...change),
    'scheduled.remove': async taskId => scheduler.remove(taskId),
    'scheduled.runNow': taskId => scheduler.runNow(taskId),
  };
}
