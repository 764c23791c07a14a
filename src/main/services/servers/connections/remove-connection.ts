import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';

export interface RemovalPlan {
  /** Keeps the account from adding the server again. Gives what takes that back. */
  readonly fence: () => () => void;
  /** Lets the server go on with its models by itself. */
  readonly detach: () => Promise<void>;
  /** What other services keep of the server, in this order. */
  readonly cleanups: readonly (() => unknown)[];
  readonly remove: () => void;
}

/**
 * Removes a server with everything that belongs to it on this computer. Before it is detached nothing
 * is lost; after that a service that fails to clean up keeps neither the others nor the removal.
 */
export async function removeRemoteConnection(plan: RemovalPlan): Promise<void> {
  const { fence, detach, cleanups, remove } = plan;
  const liftFence = fence();
  try {
    await detach();
  } catch (error) {
    liftFence();
    throw error;
  }
  const failures: unknown[] = [];
  for (const cleanUp of cleanups) {
    try {
      await cleanUp();
    } catch (error) {
      failures.push(error);
    }
  }
  remove();
  for (const failure of failures) {
    const [code = 'unexpected'] = /^[a-z0-9-]{1,80}$/.exec(messageOf(failure)) ?? [];
    log(`remote.remove: local cleanup incomplete (${code})`);
  }
}
