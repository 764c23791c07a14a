/**
 * Removes from the microphone what the other side says: an adaptive filter learns the road from the
 * loudspeaker to the microphone, and a suppressor lowers what the filter leaves.
 */
import { Fft } from './fft.ts';

/** Samples of a block: 16 ms. */
export const AEC_BLOCK = 256;
/** With 16 blocks the road may take 256 ms. */
const PARTITIONS = 16;
const FRAME = 2 * AEC_BLOCK;
const BINS = AEC_BLOCK + 1;

/** The mean square above which the other side counts as heard: 70 dB below the loudest. */
const FAR_ENERGY = 1e-7;
/** How far the filter moves at once, and the largest error that it believes. */
const STEP = 0.5;
const ERROR_CLIP = 0.5;
/** The suppressor never lowers a tone by more than 20 dB. */
const MIN_GAIN = 0.1;
const OVERSUBTRACT = 2;
const FIRST_LEAK = 0.05;

const fft = new Fft(FRAME);
const fftRe = new Float64Array(FRAME);
const fftIm = new Float64Array(FRAME);
/** Two halves of it, squared, add up to one. */
const fade = Float64Array.from({ length: FRAME }, (_, at) =>
  Math.sqrt(0.5 - 0.5 * Math.cos((2 * Math.PI * at) / FRAME)),
);

/** The tones of a frame, from the lowest to the highest. */
class Spectrum {
  readonly re = new Float64Array(BINS);
  readonly im = new Float64Array(BINS);

  set(other: Spectrum): void {
    this.re.set(other.re);
    this.im.set(other.im);
  }

  /** Takes the tones of `frame`. */
  analyse(frame: Float64Array): void {
    fftRe.set(frame);
    fftIm.fill(0);
    fft.forward(fftRe, fftIm);
    this.re.set(fftRe.subarray(0, BINS));
    this.im.set(fftIm.subarray(0, BINS));
  }

  /** Writes the sound of these tones into `frame`. */
  synthesise(frame: Float64Array): void {
    fftRe.set(this.re);
    fftIm.set(this.im);
    for (let bin = 1; bin < AEC_BLOCK; bin++) {
      fftRe[FRAME - bin] = this.re[bin] ?? 0;
      fftIm[FRAME - bin] = -(this.im[bin] ?? 0);
    }
    fft.inverse(fftRe, fftIm);
    for (let at = 0; at < FRAME; at++) frame[at] = (fftRe[at] ?? 0) / FRAME;
  }
}

/** One guess at the road, and what it makes of the current block. */
class Filter {
  readonly weights = spectra();
  readonly echo = new Float64Array(AEC_BLOCK);
  readonly error = new Float64Array(AEC_BLOCK);
  /** Of the error, smoothed. */
  energy = 0;

  copy(other: Filter): void {
    for (const [index, weights] of this.weights.entries()) {
      weights.set(other.weights[index] ?? weights);
    }
    this.energy = other.energy;
  }

  apply(history: readonly Spectrum[], microphone: Float32Array): void {
    sum.re.fill(0);
    sum.im.fill(0);
    for (let part = 0; part < PARTITIONS; part++) {
      const { re: xRe, im: xIm } = history[part] as Spectrum;
      const { re: wRe, im: wIm } = this.weights[part] as Spectrum;
      for (let bin = 0; bin < BINS; bin++) {
        const a = xRe[bin] ?? 0;
        const b = xIm[bin] ?? 0;
        const c = wRe[bin] ?? 0;
        const d = wIm[bin] ?? 0;
        sum.re[bin] = (sum.re[bin] ?? 0) + a * c - b * d;
        sum.im[bin] = (sum.im[bin] ?? 0) + a * d + b * c;
      }
    }
    sum.synthesise(time);
    this.echo.set(time.subarray(AEC_BLOCK));
    let energy = 0;
    for (let at = 0; at < AEC_BLOCK; at++) {
      const error = (microphone[at] ?? 0) - (this.echo[at] ?? 0);
      this.error[at] = error;
      energy += error * error;
    }
    this.energy = 0.8 * this.energy + 0.2 * energy;
  }
}

const sum = new Spectrum();
const time = new Float64Array(FRAME);

export class EchoCanceller {
  /** The reference, the newest first. */
  readonly #history = spectra();
  readonly #power = new Float64Array(BINS);
  readonly #reference = new Float64Array(FRAME);
  /** The background learns; the foreground takes over what has proved better. */
  readonly #background = new Filter();
  readonly #foreground = new Filter();
  readonly #suppressor = new ResidualSuppressor();
  readonly #errorTones = new Spectrum();
  #constrained = 0;
  #farBlocks = 0;

  /** How many blocks the other side was heard in: only then it learns. */
  get farBlocks(): number {
    return this.#farBlocks;
  }

  /** Takes a block of each side and gives the cleaned microphone of the block before. */
  process(microphone: Float32Array, reference: Float32Array): Float32Array {
    const far = this.#hear(reference);
    const background = this.#background;
    const foreground = this.#foreground;
    background.apply(this.#history, microphone);
    foreground.apply(this.#history, microphone);
    if (far) {
      this.#adapt();
      this.#farBlocks++;
    }
    let chosen = foreground;
    if (far && background.energy < 0.8 * foreground.energy) {
      foreground.copy(background);
      chosen = background;
    } else if (background.energy > 8 * foreground.energy + 1e-9) {
      background.copy(foreground);
    }
    return this.#suppressor.process(chosen.error, chosen.echo, far);
  }

  /** Takes the block of the other side in, and tells whether it is more than silence. */
  #hear(reference: Float32Array): boolean {
    this.#reference.copyWithin(0, AEC_BLOCK);
    let energy = 0;
    for (let at = 0; at < AEC_BLOCK; at++) {
      const sample = reference[at] ?? 0;
      this.#reference[AEC_BLOCK + at] = sample;
      energy += sample * sample;
    }
    const newest = this.#history.pop() as Spectrum;
    newest.analyse(this.#reference);
    this.#history.unshift(newest);
    for (let bin = 0; bin < BINS; bin++) {
      let power = 0;
      for (const { re, im } of this.#history) power += (re[bin] ?? 0) ** 2 + (im[bin] ?? 0) ** 2;
      this.#power[bin] = 0.9 * (this.#power[bin] ?? 0) + 0.1 * power;
    }
    return energy / AEC_BLOCK > FAR_ENERGY;
  }

  #adapt(): void {
    const { weights, error } = this.#background;
    time.fill(0);
    time.set(error, AEC_BLOCK);
    const gradient = this.#errorTones;
    gradient.analyse(time);
    for (let bin = 0; bin < BINS; bin++) {
      const power = (this.#power[bin] ?? 0) + 1e-6;
      const re = (gradient.re[bin] ?? 0) / power;
      const im = (gradient.im[bin] ?? 0) / power;
      const size = Math.sqrt((re * re + im * im) * power);
      // The user speaking too is no reason to unlearn the road.
      const step = size > ERROR_CLIP ? (STEP * ERROR_CLIP) / size : STEP;
      gradient.re[bin] = re * step;
      gradient.im[bin] = im * step;
    }
    for (let part = 0; part < PARTITIONS; part++) {
      const { re: xRe, im: xIm } = this.#history[part] as Spectrum;
      const { re: wRe, im: wIm } = weights[part] as Spectrum;
      for (let bin = 0; bin < BINS; bin++) {
        const a = xRe[bin] ?? 0;
        const b = xIm[bin] ?? 0;
        const c = gradient.re[bin] ?? 0;
        const d = gradient.im[bin] ?? 0;
        wRe[bin] = (wRe[bin] ?? 0) + a * c + b * d;
        wIm[bin] = (wIm[bin] ?? 0) + a * d - b * c;
      }
    }
    // A part may only reach as far as its own block. One at a time is enough to hold them to it.
    const constrained = weights[this.#constrained] as Spectrum;
    constrained.synthesise(time);
    time.fill(0, AEC_BLOCK);
    constrained.analyse(time);
    this.#constrained = (this.#constrained + 1) % PARTITIONS;
  }
}

/** Lowers the tones in which an echo is still to be expected. Works on frames that overlap by half. */
class ResidualSuppressor {
  readonly #lastError = new Float64Array(AEC_BLOCK);
  readonly #lastEcho = new Float64Array(AEC_BLOCK);
  readonly #overlap = new Float64Array(AEC_BLOCK);
  readonly #errorPower = new Float64Array(BINS);
  readonly #echoPower = new Float64Array(BINS);
  readonly #gain = new Float64Array(BINS).fill(1);
  readonly #error = new Spectrum();
  readonly #echo = new Spectrum();
  /** The share of the echo that the filter lets through. */
  #leak = FIRST_LEAK;

  process(error: Float64Array, echo: Float64Array, far: boolean): Float32Array {
    analyseFaded(this.#error, this.#lastError, error);
    analyseFaded(this.#echo, this.#lastEcho, echo);
    this.#measure(far);
    for (let bin = 0; bin < BINS; bin++) {
      const residual = OVERSUBTRACT * this.#leak * (this.#echoPower[bin] ?? 0);
      const target = Math.max(MIN_GAIN, 1 - residual / ((this.#errorPower[bin] ?? 0) + 1e-10));
      const held = this.#gain[bin] ?? 1;
      const inertia = target < held ? 0.5 : 0.8;
      const gain = inertia * held + (1 - inertia) * target;
      this.#gain[bin] = gain;
      this.#error.re[bin] = (this.#error.re[bin] ?? 0) * gain;
      this.#error.im[bin] = (this.#error.im[bin] ?? 0) * gain;
    }
    this.#error.synthesise(time);
    const output = new Float32Array(AEC_BLOCK);
    for (let at = 0; at < AEC_BLOCK; at++) {
      const later = AEC_BLOCK + at;
      output[at] = (this.#overlap[at] ?? 0) + (time[at] ?? 0) * (fade[at] ?? 0);
      this.#overlap[at] = (time[later] ?? 0) * (fade[later] ?? 0);
    }
    return output;
  }

  /** The leak is learned while the other side alone is heard. */
  #measure(far: boolean): void {
    let both = 0;
    let echoes = 0;
    let errorSum = 0;
    let echoSum = 0;
    for (let bin = 0; bin < BINS; bin++) {
      const error = (this.#error.re[bin] ?? 0) ** 2 + (this.#error.im[bin] ?? 0) ** 2;
      const echo = (this.#echo.re[bin] ?? 0) ** 2 + (this.#echo.im[bin] ?? 0) ** 2;
      const errorPower = 0.6 * (this.#errorPower[bin] ?? 0) + 0.4 * error;
      const echoPower = 0.6 * (this.#echoPower[bin] ?? 0) + 0.4 * echo;
      this.#errorPower[bin] = errorPower;
      this.#echoPower[bin] = echoPower;
      both += error * echo;
      echoes += echo * echo;
      errorSum += errorPower;
      echoSum += echoPower;
    }
    if (!far || echoes <= 1e-12 || errorSum >= 0.5 * echoSum) return;
    this.#leak = Math.min(0.5, Math.max(0.005, 0.9 * this.#leak + 0.1 * (both / echoes)));
  }
}

/** Takes the tones of the last two blocks, and keeps the newer one for the next time. */
function analyseFaded(tones: Spectrum, last: Float64Array, current: Float64Array): void {
  time.set(last);
  time.set(current, AEC_BLOCK);
  for (let at = 0; at < FRAME; at++) time[at] = (time[at] ?? 0) * (fade[at] ?? 0);
  tones.analyse(time);
  last.set(current);
}

function spectra(): Spectrum[] {
  return Array.from({ length: PARTITIONS }, () => new Spectrum());
}
