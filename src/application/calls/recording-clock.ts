/** For how long a recording has run. The clock of the computer that records may differ from ours. */
import type { RecordingState } from '../../domain/calls/recording.ts';

type Timed = Pick<RecordingState, 'callId' | 'startedAt'>;

export class RecordingClock {
  /** When this page saw a recording begin; null for one that had begun before. */
  readonly #begun = new Map<string, number | null>();

  began({ callId }: Timed, now: number | null = Date.now()): void {
    if (!this.#begun.has(callId)) this.#begun.set(callId, now);
  }

  clear(): void {
    this.#begun.clear();
  }

  /** In seconds. */
  elapsed({ callId, startedAt }: Timed, now = Date.now()): number {
    return Math.max(0, (now - (this.#begun.get(callId) ?? startedAt)) / 1000);
  }
}
