/** What the user has spent: by the chats of this profile, and by the router's count of this device. */
import { summarizeUsage } from '../../../domain/account/usage-summary.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export function usageMethods({
  account,
  store,
}: Pick<PortContext, 'account' | 'store'>): PortHandlers<'usage'> {
  return {
    async 'usage.summary'(range, windowOffset) {
      const now = Date.now();
      const turns = store.usageTurns();
      // A window elsewhere has days of its own; here they follow every change of the clocks.
      const offset = windowOffset === localOffset(now) ? localOffset : windowOffset;
      return summarizeUsage(store.listChats(), id => turns.get(id) ?? [], range, now, offset);
    },
    async 'usage.device'() {
      const key = account.key();
      if (key === undefined) return null;
      try {
        const { usage } = await account.client().key(key);
        return {
          today: usage.daily,
          week: usage.weekly,
          month: usage.monthly,
          total: usage.total,
        };
      } catch (error) {
        log(`usage: device totals unavailable: ${messageOf(error)}`);
        return null;
      }
    },
  };
}

/** Minutes east of UTC. */
function localOffset(instant: number): number {
  return -new Date(instant).getTimezoneOffset();
}
