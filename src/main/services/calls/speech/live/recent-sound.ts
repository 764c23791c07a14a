/** The last seconds of a track. */
export class RecentSound {
  readonly #samples: Float32Array;
  #end = 0;

  constructor(length: number) {
    this.#samples = new Float32Array(length);
  }

  /** How much of the track has passed. */
  get end(): number {
    return this.#end;
  }

  push(samples: Float32Array): void {
    for (const sample of samples) this.#samples[this.#end++ % this.#samples.length] = sample;
  }

  /** Null for what has gone, or is still to come. */
  read(start: number, length: number): Float32Array | null {
    const size = this.#samples.length;
    if (start < Math.max(0, this.#end - size) || start + length > this.#end) return null;
    const found = new Float32Array(length);
    for (let at = 0; at < length; at++) found[at] = this.#samples[(start + at) % size] ?? 0;
    return found;
  }
}
