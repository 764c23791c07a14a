/** Ends what nobody uses any longer, and what lasts too long whatever it does. */
export class Deadlines {
  readonly #idle: NodeJS.Timeout;
  readonly #overall: NodeJS.Timeout;

  constructor(idleMs: number, overallMs: number, onExpired: () => void) {
    // They keep no process alive.
    this.#idle = setTimeout(onExpired, idleMs).unref();
    this.#overall = setTimeout(onExpired, overallMs).unref();
  }

  readonly touch = (): void => {
    this.#idle.refresh();
  };

  stop(): void {
    clearTimeout(this.#idle);
    clearTimeout(this.#overall);
  }
}
