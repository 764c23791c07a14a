/** Which tasks of this computer were handed to servers. It needs none of the servers' own code. */
import type { RemoteOwner } from '../../../domain/schedules/scheduled-tasks.ts';
import { isRecord, ownValue } from '../../../shared/unknown-values.ts';
import type { Store } from '../store/store.ts';
import { HANDOFF_ROW_PREFIX } from '../store/stored-settings.ts';

const OWNERS_KEY = 'remoteScheduleOwners';

export class ServerOwners {
  readonly #store: Pick<Store, 'getSetting' | 'setSetting'>;

  constructor(store: Pick<Store, 'getSetting' | 'setSetting'>) {
    this.#store = store;
  }

  handoffOf(taskId: string): string | undefined {
    const handoffId = ownValue(this.#owners(), taskId);
    return typeof handoffId === 'string' ? handoffId : undefined;
  }

  /** For good: a server may run the task even when it never said so. */
  add(taskId: string, handoffId: string): void {
    this.#store.setSetting(OWNERS_KEY, { ...this.#owners(), [taskId]: handoffId });
  }

  ownerOf(taskId: string): RemoteOwner | undefined {
    const handoffId = this.handoffOf(taskId);
    if (handoffId === undefined) return undefined;
    const handoff = this.#store.getSetting(HANDOFF_ROW_PREFIX + handoffId, null);
    // The server was removed here. What became of the task there, nobody can tell any more.
    if (!isRecord(handoff)) return { connectionId: '', jobId: null, phase: 'unknown' };
    const { connectionId, jobId, phase } = handoff;
    return {
      connectionId: String(connectionId),
      jobId: typeof jobId === 'string' ? jobId : null,
      phase: ownerPhase(phase),
    };
  }

  #owners(): Readonly<Record<string, unknown>> {
    const owners = this.#store.getSetting(OWNERS_KEY, {});
    return isRecord(owners) ? owners : {};
  }
}

function ownerPhase(phase: unknown): RemoteOwner['phase'] {
  if (phase === 'active') return 'server';
  return phase === 'unknown' || phase === 'revoked' ? phase : 'pending';
}
