/** Opens again what went without anybody's wish: a crashed page, or the windows of a killed browser. */
import { setTimeout as pause } from 'node:timers/promises';
import { backoffMs } from '../../shared/backoff.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import { log } from '../services/log/log.ts';

const RECENT_MS = 60_000;
/** So many come back at once; what falls again and again gets time. */
const AT_ONCE = 3;
const LONGEST_PAUSE_MS = 30_000;
const ATTEMPTS = 6;

export class WindowRecovery {
  #recent: readonly number[] = [];
  #underWay = 0;

  /** While this is true, the application waits for a window and has not lost its last one. */
  get underWay(): boolean {
    return this.#underWay > 0;
  }

  /** Fails with the last failure when nothing opens at all. */
  async run(open: () => Promise<void>): Promise<void> {
    this.#underWay += 1;
    try {
      for (let attempt = 1; ; attempt += 1) {
        await pause(this.#nextPause(), undefined, { ref: false });
        try {
          return await open();
        } catch (error) {
          log(`windows: not opened again: ${messageOf(error)}`);
          if (attempt === ATTEMPTS) throw error;
        }
      }
    } finally {
      this.#underWay -= 1;
    }
  }

  #nextPause(): number {
    const now = Date.now();
    this.#recent = [...this.#recent.filter(time => now - time < RECENT_MS), now];
    const excess = this.#recent.length - AT_ONCE;
    return excess <= 0 ? 0 : backoffMs(excess, 1000, LONGEST_PAUSE_MS);
  }
}
