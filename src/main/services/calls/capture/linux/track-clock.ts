/**
 * Finds out where on the clock of a capture the sound of one program belongs. Programs hand it over in
 * bursts, late or with gaps, and yet both sides of a call have to stay on one timeline.
 */
import { SAMPLE_RATE } from '../../audio/call-wav.ts';

/** The delay asked of the program: what arrives was heard that long ago. */
export const LATENCY_MS = 100;
/** After that long without a sound its place is filled with silence. */
export const STALL_MS = 1000;
/** A smaller gap is only unsteady delivery. */
const LATE_SAMPLES = 0.3 * SAMPLE_RATE;
/** What has piled up has arrived by then, and the newest of it is on time again. */
const SETTLE_MS = 200;

/** Sound with the silence that belongs before it. */
export interface TimedSound {
  readonly silence: number;
  readonly samples: Int16Array;
}

export function samplesIn(ms: number): number {
  return Math.floor((ms * SAMPLE_RATE) / 1000);
}

/** Times are milliseconds since the capture began, places are samples. */
export class TrackClock {
  #place: number;
  #heardAt: number;
  /** Only silence came last: nothing says where the next sound belongs, except the clock. */
  #isLost = true;
  #burst: Burst | null = null;

  constructor(place: number, now: number) {
    this.#place = place;
    this.#heardAt = now;
  }

  /** Where the next sample goes. */
  get place(): number {
    return this.#place;
  }

  /** Null while it isn't certain yet where the samples belong. */
  hear(samples: Int16Array, now: number): TimedSound | null {
    this.#heardAt = now;
    const gap = samplesIn(now - LATENCY_MS) - samples.length - this.#place;
    if (!this.#burst && !this.#isLost && gap <= LATE_SAMPLES) return this.#put(0, samples);
    this.#burst ??= new Burst(now);
    this.#burst.add(samples, now);
    return this.#burst.since + SETTLE_MS <= now ? this.settle() : null;
  }

  /** To be asked now and then: gives what is due although nothing arrives. */
  tick(now: number): TimedSound | null {
    if (this.#burst) return this.#burst.since + SETTLE_MS <= now ? this.settle() : null;
    const missing = samplesIn(now - STALL_MS) - this.#place;
    if (now - this.#heardAt <= STALL_MS || missing <= 0) return null;
    this.#isLost = true;
    return this.#put(missing, new Int16Array());
  }

  /** Nobody has listened until now: what is still to come is late, not lost. */
  listenAgain(now: number): void {
    this.#heardAt = now;
    if (this.#burst) this.#burst.since = now;
  }

  /** Decides with what is known. */
  settle(): TimedSound | null {
    if (!this.#burst) return null;
    const { start, samples } = this.#burst;
    this.#burst = null;
    const gap = start - this.#place;
    const isLate = this.#isLost || gap > LATE_SAMPLES;
    this.#isLost = false;
    if (!isLate) return this.#put(0, samples);
    // What had been given up and comes after all would push everything that follows out of its place.
    return this.#put(Math.max(0, gap), samples.subarray(Math.max(0, -gap)));
  }

  #put(silence: number, samples: Int16Array): TimedSound {
    this.#place += silence + samples.length;
    return { silence, samples };
  }
}

/** Sound whose place has to show itself. */
class Burst {
  since: number;
  #start = Number.POSITIVE_INFINITY;
  #length = 0;
  readonly #parts: Int16Array[] = [];

  constructor(since: number) {
    this.since = since;
  }

  add(samples: Int16Array, now: number): void {
    this.#parts.push(samples);
    this.#length += samples.length;
    // Whatever delays a part makes the whole seem to begin later: the earliest guess is the best.
    this.#start = Math.min(this.#start, samplesIn(now - LATENCY_MS) - this.#length);
  }

  get start(): number {
    return this.#start;
  }

  get samples(): Int16Array {
    const samples = new Int16Array(this.#length);
    let at = 0;
    for (const part of this.#parts) {
      samples.set(part, at);
      at += part.length;
    }
    return samples;
  }
}
