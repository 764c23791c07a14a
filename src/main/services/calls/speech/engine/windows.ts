/** Cuts sound that comes in any amounts into windows of one size. */
export class Windows {
  readonly #size: number;
  readonly #take: (window: Float32Array) => void;
  #window: Float32Array;
  #held = 0;

  constructor(size: number, take: (window: Float32Array) => void) {
    this.#size = size;
    this.#take = take;
    this.#window = new Float32Array(size);
  }

  push(samples: Float32Array): void {
    for (let at = 0; at < samples.length; ) {
      const part = samples.subarray(at, at + this.#size - this.#held);
      this.#window.set(part, this.#held);
      this.#held += part.length;
      at += part.length;
      if (this.#held === this.#size) this.#hand();
    }
  }

  /** Fills the last window up with silence. */
  finish(): void {
    if (this.#held > 0) this.#hand();
  }

  #hand(): void {
    const window = this.#window;
    this.#window = new Float32Array(this.#size);
    this.#held = 0;
    this.#take(window);
  }
}
