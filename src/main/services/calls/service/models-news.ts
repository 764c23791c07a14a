import type { ModelsState } from '../../../../domain/calls/local-engine.ts';

const PROGRESS_INTERVAL_MS = 250;

/** Tells what of the models' changes the windows have to hear: a whole state only where they turn. */
export class ModelsNews {
  readonly #now: () => number;
  #told: string;
  #progressAt = Number.NEGATIVE_INFINITY;

  constructor(state: ModelsState, now: () => number) {
    this.#told = keyOf(state);
    this.#now = now;
  }

  of(state: ModelsState): 'state' | 'progress' | 'nothing' {
    const key = keyOf(state);
    if (key !== this.#told) {
      this.#told = key;
      return 'state';
    }
    const now = this.#now();
    if (now - this.#progressAt < PROGRESS_INTERVAL_MS) return 'nothing';
    this.#progressAt = now;
    return 'progress';
  }
}

function keyOf(state: ModelsState): string {
  return state.status === 'downloading' && state.paused ? 'paused' : state.status;
}
