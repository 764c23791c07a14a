/** Bounds the memory that the bodies of all requests take together. */
export class BodyBudget {
  readonly #total: number;
  /** In the order of their arrival: a large body is not overtaken for ever by small ones. */
  readonly #waiting = new Set<{ readonly bytes: number; readonly admit: () => void }>();
  #reserved = 0;

  constructor(total: number) {
    this.#total = total;
  }

  get reserved(): number {
    return this.#reserved;
  }

  /** Waits until there is room; a wait that is given up takes none. */
  async reserve(bytes: number, signal: AbortSignal): Promise<BodyReservation> {
    signal.throwIfAborted();
    if (bytes > 0) await this.#admission(bytes, signal);
    return new BodyReservation(bytes, freed => {
      this.#reserved -= freed;
      this.#admitWaiting();
    });
  }

  async #admission(bytes: number, signal: AbortSignal): Promise<void> {
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const waiting = { bytes, admit: resolve };
    const giveUp = () => {
      if (!this.#waiting.delete(waiting)) return;
      reject(signal.reason);
      this.#admitWaiting();
    };
    signal.addEventListener('abort', giveUp);
    this.#waiting.add(waiting);
    this.#admitWaiting();
    await promise.finally(() => signal.removeEventListener('abort', giveUp));
  }

  #admitWaiting(): void {
    for (const waiting of this.#waiting) {
      if (waiting.bytes > this.#total - this.#reserved) return;
      this.#waiting.delete(waiting);
      this.#reserved += waiting.bytes;
      waiting.admit();
    }
  }
}

export class BodyReservation {
  readonly #free: (bytes: number) => void;
  #bytes: number;

  constructor(bytes: number, free: (bytes: number) => void) {
    this.#bytes = bytes;
    this.#free = free;
  }

  shrinkTo(bytes: number): void {
    const freed = this.#bytes - bytes;
    this.#bytes = bytes;
    if (freed > 0) this.#free(freed);
  }

  release(): void {
    this.shrinkTo(0);
  }
}
