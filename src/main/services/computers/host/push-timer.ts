/** Acts once all that was sent before has left. */
export type WhenClear = (act: () => void) => void;

/**
 * Tells a controlling computer what has gathered for it: a little later, and never before all that
 * was sent earlier has left. Whatever comes meanwhile joins, so a slow link gets less, not more.
 */
export class PushTimer {
  readonly #delayMs: number;
  readonly #whenClear: WhenClear;
  readonly #flush: () => void;
  #running: NodeJS.Timeout | undefined;

  constructor(delayMs: number, whenClear: WhenClear, flush: () => void) {
    this.#delayMs = delayMs;
    this.#whenClear = whenClear;
    this.#flush = flush;
  }

  start(): void {
    if (this.#running) return;
    const timer = setTimeout(() => {
      this.#whenClear(() => {
        if (this.#running !== timer) return;
        this.#running = undefined;
        this.#flush();
      });
    }, this.#delayMs);
    timer.unref();
    this.#running = timer;
  }

  stop(): void {
    clearTimeout(this.#running);
    this.#running = undefined;
  }
}
