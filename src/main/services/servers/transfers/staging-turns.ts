import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';

/** Keeps what is just being staged from being cleared away: either many stage, or one clears. */
export class StagingTurns {
  readonly #clear: () => Promise<void>;
  #staging = 0;
  #clearing: Promise<void> | undefined;
  #isWanted = false;

  constructor(clear: () => Promise<void>) {
    this.#clear = clear;
  }

  async stage<Result>(work: () => Promise<Result>): Promise<Result> {
    while (this.#clearing) await this.#clearing;
    this.#staging += 1;
    try {
      return await work();
    } finally {
      this.#staging -= 1;
      if (this.#staging === 0 && this.#isWanted) this.clear();
    }
  }

  /** Now, or as soon as nobody stages any more. Settles when nothing is being cleared. */
  clear(): Promise<void> {
    this.#isWanted = true;
    if (this.#staging > 0) return Promise.resolve();
    this.#clearing ??= this.#run();
    return this.#clearing;
  }

  async #run(): Promise<void> {
    while (this.#isWanted) {
      this.#isWanted = false;
      await this.#clear().catch(error => log(`transfers: clear: ${messageOf(error)}`));
    }
    this.#clearing = undefined;
  }
}
