/** Adds up what several programs play at the same time. */

const LOUDEST = 32_767;
const FIRST_CAPACITY = 16_000;

export class SoundMix {
  /** What was added beyond `taken`. */
  #sums = new Int32Array(FIRST_CAPACITY);
  #length = 0;
  #taken = 0;

  /** The place of the next sample to be taken. */
  get taken(): number {
    return this.#taken;
  }

  /** The place behind the last sound. */
  get end(): number {
    return this.#taken + this.#length;
  }

  /** `place` isn't taken yet. */
  add(place: number, samples: Int16Array): void {
    const from = place - this.#taken;
    const end = from + samples.length;
    if (end > this.#sums.length) {
      const larger = new Int32Array(end * 2);
      larger.set(this.#sums);
      this.#sums = larger;
    }
    for (let at = 0; at < samples.length; at++) {
      this.#sums[from + at] = (this.#sums[from + at] ?? 0) + (samples[at] ?? 0);
    }
    this.#length = Math.max(this.#length, end);
  }

  /** Where nothing was added there is silence. */
  take(count: number): Uint8Array {
    const samples = new Int16Array(count);
    const heard = Math.min(count, this.#length);
    for (let at = 0; at < heard; at++) {
      samples[at] = Math.max(-LOUDEST - 1, Math.min(this.#sums[at] ?? 0, LOUDEST));
    }
    this.#sums.copyWithin(0, heard, this.#length);
    this.#sums.fill(0, this.#length - heard, this.#length);
    this.#length -= heard;
    this.#taken += count;
    return new Uint8Array(samples.buffer);
  }
}
