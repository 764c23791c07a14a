/** Keeps the two channels of a recording on one timeline, though either may be late or stop. */
import type { AudioChannel } from '../../../domain/calls/recording.ts';

export type AlignedChunk = Readonly<Record<AudioChannel, Float32Array>>;

export class TrackAligner {
  readonly #size: number;
  readonly #lagLimit: number;
  readonly #held: Record<AudioChannel, Float32Array> = {
    me: new Float32Array(),
    them: new Float32Array(),
  };
  /** What silence has stood in for, and is dropped when it comes after all. */
  readonly #owed: Record<AudioChannel, number> = { me: 0, them: 0 };

  constructor(size: number, maxLagChunks: number) {
    this.#size = size;
    this.#lagLimit = size * maxLagChunks;
  }

  push(channel: AudioChannel, samples: Float32Array): void {
    const late = Math.min(this.#owed[channel], samples.length);
    this.#owed[channel] -= late;
    this.#held[channel] = appended(this.#held[channel], samples.subarray(late));
  }

  /** The whole chunks that both channels have. */
  take(): readonly AlignedChunk[] {
    const { me, them } = this.#held;
    if (me.length - them.length > this.#lagLimit) this.#fill('them', me.length);
    else if (them.length - me.length > this.#lagLimit) this.#fill('me', them.length);
    const chunks: AlignedChunk[] = [];
    while (Math.min(this.#held.me.length, this.#held.them.length) >= this.#size) {
      chunks.push(this.#cut(this.#size));
    }
    return chunks;
  }

  /** All that is left; the shorter channel ends in silence. */
  rest(): readonly AlignedChunk[] {
    const chunks = this.take();
    const length = Math.max(this.#held.me.length, this.#held.them.length);
    if (length === 0) return chunks;
    this.#fill('me', length);
    this.#fill('them', length);
    return [...chunks, this.#cut(length)];
  }

  #fill(channel: AudioChannel, length: number): void {
    const held = this.#held[channel];
    this.#owed[channel] += length - held.length;
    this.#held[channel] = appended(held, new Float32Array(length - held.length));
  }

  #cut(length: number): AlignedChunk {
    const { me, them } = this.#held;
    this.#held.me = me.slice(length);
    this.#held.them = them.slice(length);
    return { me: me.subarray(0, length), them: them.subarray(0, length) };
  }
}

function appended(held: Float32Array, samples: Float32Array): Float32Array {
  const whole = new Float32Array(held.length + samples.length);
  whole.set(held);
  whole.set(samples, held.length);
  return whole;
}
