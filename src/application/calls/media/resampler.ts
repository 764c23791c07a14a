/** Changes how many samples a second a stream of sound has, by a windowed sinc. */
import { SampleRoom } from './samples.ts';

const ZERO_CROSSINGS = 16;
/** Of the highest frequency that both rates can carry, what is kept. */
const ROLLOFF = 0.92;
const KAISER_BETA = 8.6;
const NO_WEIGHTS = new Float32Array();

export class Resampler {
  readonly #identical: boolean;
  /** Both rates without their common divisor: so many inputs make so many outputs. */
  readonly #inputs: number;
  readonly #outputs: number;
  /** How many samples on either side of an output count for it. */
  readonly #reach: number;
  /** For each place that an output can have between two inputs, the weights of those around it. */
  readonly #weights: readonly Float32Array[];
  readonly #output = new SampleRoom();
  #input: Float32Array;
  /** So many inputs are still needed. The first ones are the silence before the stream. */
  #held: number;
  /** Of the next output: the input before it, and its place after that. */
  #at: number;
  #phase = 0;
  #taken = 0;
  #made = 0;

  constructor(inRate: number, outRate: number) {
    if (!isRate(inRate) || !isRate(outRate)) throw new Error('invalid-sample-rate');
    const divisor = greatestCommonDivisor(inRate, outRate);
    this.#identical = inRate === outRate;
    this.#inputs = inRate / divisor;
    this.#outputs = outRate / divisor;
    const cutoff = 0.5 * Math.min(1, outRate / inRate) * ROLLOFF;
    const halfWidth = ZERO_CROSSINGS / (2 * cutoff);
    this.#reach = 2 * Math.ceil(halfWidth / 2);
    this.#weights = this.#identical
      ? []
      : Array.from({ length: this.#outputs }, (_, phase) =>
          weightsAt(phase / this.#outputs, this.#reach, cutoff, halfWidth),
        );
    this.#at = this.#reach - 1;
    this.#held = this.#at;
    this.#input = new Float32Array(this.#held);
  }

  /** What it gives holds until the next call. */
  process(samples: Float32Array): Float32Array {
    if (this.#identical) return samples;
    this.#taken += samples.length;
    return this.#make(samples);
  }

  /** The end of the stream, which silence follows. */
  flush(): Float32Array {
    if (this.#identical) return new Float32Array();
    const missing = Math.ceil((this.#taken * this.#outputs) / this.#inputs) - this.#made;
    return this.#make(new Float32Array(this.#reach + 1)).subarray(0, Math.max(0, missing));
  }

  #make(samples: Float32Array): Float32Array {
    const end = this.#held + samples.length;
    const input = this.#inputOf(end);
    input.set(samples, this.#held);
    const reach = this.#reach;
    const last = end - reach;
    const output = this.#output.take(
      Math.max(0, Math.ceil(((last - this.#at) * this.#outputs) / this.#inputs) + 1),
    );
    let length = 0;
    let at = this.#at;
    let phase = this.#phase;
    while (at < last) {
      output[length] = weightedSum(input, at - reach + 1, this.#weights[phase] ?? NO_WEIGHTS);
      length += 1;
      phase += this.#inputs;
      at += Math.floor(phase / this.#outputs);
      phase %= this.#outputs;
    }
    const done = at - reach + 1;
    input.copyWithin(0, done, end);
    this.#held = end - done;
    this.#at = at - done;
    this.#phase = phase;
    this.#made += length;
    return output.subarray(0, length);
  }

  #inputOf(length: number): Float32Array {
    if (length > this.#input.length) {
      const larger = new Float32Array(length);
      larger.set(this.#input.subarray(0, this.#held));
      this.#input = larger;
    }
    return this.#input;
  }
}

/** Four sums at a time, as a processor adds them faster than one. */
function weightedSum(input: Float32Array, from: number, weights: Float32Array): number {
  let a = 0;
  let b = 0;
  let c = 0;
  let d = 0;
  for (let tap = 0; tap < weights.length; tap += 4) {
    a += (input[from + tap] ?? 0) * (weights[tap] ?? 0);
    b += (input[from + tap + 1] ?? 0) * (weights[tap + 1] ?? 0);
    c += (input[from + tap + 2] ?? 0) * (weights[tap + 2] ?? 0);
    d += (input[from + tap + 3] ?? 0) * (weights[tap + 3] ?? 0);
  }
  return a + b + c + d;
}

/** They add up to one. `place` is where the output lies after the last input before it. */
function weightsAt(place: number, reach: number, cutoff: number, halfWidth: number): Float32Array {
  const weights = Float64Array.from({ length: 2 * reach }, (_, tap) => {
    const distance = Math.abs(place + reach - 1 - tap);
    if (distance >= halfWidth) return 0;
    return sinc(2 * cutoff * distance) * kaiser(distance / halfWidth);
  });
  const sum = weights.reduce((total, weight) => total + weight, 0);
  return Float32Array.from(weights, weight => weight / sum);
}

function sinc(x: number): number {
  return x === 0 ? 1 : Math.sin(Math.PI * x) / (Math.PI * x);
}

function kaiser(x: number): number {
  return bessel(KAISER_BETA * Math.sqrt(1 - x * x)) / bessel(KAISER_BETA);
}

/** The modified Bessel function of order 0, by its power series. */
function bessel(x: number): number {
  let sum = 1;
  let term = 1;
  for (let order = 1; term > 1e-12 * sum; order += 1) {
    term *= (x * x) / 4 / (order * order);
    sum += term;
  }
  return sum;
}

function isRate(rate: number): boolean {
  return Number.isInteger(rate) && rate > 0;
}

function greatestCommonDivisor(a: number, b: number): number {
  return b === 0 ? a : greatestCommonDivisor(b, a % b);
}
