/** Runs out unless it is armed again in time. Never keeps this process alive by itself. */
export class WorkerDeadline {
  readonly #ms: number;
  readonly #onExpired: () => void;
  #timer: NodeJS.Timeout | undefined;

  constructor(ms: number, onExpired: () => void) {
    this.#ms = ms;
    this.#onExpired = onExpired;
  }

  arm(): void {
    this.clear();
    this.#timer = setTimeout(this.#onExpired, this.#ms).unref();
  }

  clear(): void {
    clearTimeout(this.#timer);
  }
}
