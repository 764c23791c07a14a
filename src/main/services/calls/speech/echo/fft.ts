/** The discrete Fourier transform in place, for any power of two. It never scales. */

export class Fft {
  readonly size: number;
  readonly #cos: Float64Array;
  readonly #sin: Float64Array;
  readonly #reversed: Uint32Array;

  constructor(size: number) {
    this.size = size;
    this.#cos = Float64Array.from({ length: size / 2 }, (_, at) =>
      Math.cos((2 * Math.PI * at) / size),
    );
    this.#sin = Float64Array.from({ length: size / 2 }, (_, at) =>
      Math.sin((2 * Math.PI * at) / size),
    );
    this.#reversed = new Uint32Array(size);
    for (let at = 1; at < size; at++) {
      const half = (this.#reversed[at >> 1] ?? 0) >> 1;
      this.#reversed[at] = half + (at % 2 === 1 ? size / 2 : 0);
    }
  }

  forward(re: Float64Array, im: Float64Array): void {
    this.#transform(re, im, -1);
  }

  /** Gives `size` times what was transformed. */
  inverse(re: Float64Array, im: Float64Array): void {
    this.#transform(re, im, 1);
  }

  #transform(re: Float64Array, im: Float64Array, direction: 1 | -1): void {
    const { size } = this;
    const cos = this.#cos;
    const sin = this.#sin;
    const reversed = this.#reversed;
    for (let at = 0; at < size; at++) {
      const other = reversed[at] ?? 0;
      if (other <= at) continue;
      const heldRe = re[at] ?? 0;
      const heldIm = im[at] ?? 0;
      re[at] = re[other] ?? 0;
      im[at] = im[other] ?? 0;
      re[other] = heldRe;
      im[other] = heldIm;
    }
    for (let half = 1; half < size; half *= 2) {
      const stride = size / (2 * half);
      for (let k = 0; k < half; k++) {
        const turnRe = cos[k * stride] ?? 0;
        const turnIm = direction * (sin[k * stride] ?? 0);
        for (let low = k; low < size; low += 2 * half) {
          const high = low + half;
          const highRe = re[high] ?? 0;
          const highIm = im[high] ?? 0;
          const addRe = highRe * turnRe - highIm * turnIm;
          const addIm = highRe * turnIm + highIm * turnRe;
          const lowRe = re[low] ?? 0;
          const lowIm = im[low] ?? 0;
          re[high] = lowRe - addRe;
          im[high] = lowIm - addIm;
          re[low] = lowRe + addRe;
          im[low] = lowIm + addIm;
        }
      }
    }
  }
}
