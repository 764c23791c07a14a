/**
 * Finds phrases in a track. The library's own detector waits for a pause however long somebody speaks, and
 * takes ever longer for each further moment; this one ends a long phrase where it was the quietest.
 */
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import type { Vad } from './sherpa-library.ts';

/** The detector takes no other amount of sound. */
export const VAD_WINDOW = 512;
/** A phrase begins a little before the detector is sure of it. */
const LEAD_SECONDS = 0.5;
/** How much sound is compared to find a quiet place, and how densely. */
const QUIET = 1600;
const QUIET_STEP = 800;

export interface HeardPhrase {
  /** Counted in samples from the first that the detector got. */
  readonly start: number;
  readonly samples: Float32Array;
}

export class PhraseDetector {
  readonly #vad: Vad;
  readonly #longest: number;
  /** Samples since somebody began to speak. */
  #speaking = 0;
  /** Samples that the library's detector got a second time. */
  #repeated = 0;

  constructor(vad: Vad, maxSeconds: number) {
    this.#vad = vad;
    this.#longest = (maxSeconds - LEAD_SECONDS) * SAMPLE_RATE;
  }

  /** Takes a window and gives the phrases that ended with it. */
  accept(window: Float32Array): HeardPhrase[] {
    this.#vad.acceptWaveform(window);
    const phrases = this.#drain();
    this.#speaking = this.#vad.isDetected() ? this.#speaking + window.length : 0;
    return this.#speaking < this.#longest ? phrases : [...phrases, ...this.#cut()];
  }

  /** Ends the phrase under way. */
  flush(): HeardPhrase[] {
    this.#vad.flush();
    return this.#drain();
  }

  /** What comes after the quiet place begins the next phrase. */
  #cut(): HeardPhrase[] {
    this.#speaking = 0;
    return this.flush().map(({ start, samples }) => {
      const after = samples.length - quietestPlace(samples);
      const end = samples.length - Math.floor(after / VAD_WINDOW) * VAD_WINDOW;
      this.#repeated += samples.length - end;
      for (let at = end; at < samples.length; at += VAD_WINDOW) {
        this.#vad.acceptWaveform(samples.slice(at, at + VAD_WINDOW));
        this.#speaking += VAD_WINDOW;
      }
      return { start, samples: samples.subarray(0, end) };
    });
  }

  #drain(): HeardPhrase[] {
    const phrases: HeardPhrase[] = [];
    for (; !this.#vad.isEmpty(); this.#vad.pop()) {
      const { start, samples } = this.#vad.front(false);
      phrases.push({ start: start - this.#repeated, samples });
    }
    return phrases;
  }
}

/** In the second half, so that no part is needlessly short. */
function quietestPlace(samples: Float32Array): number {
  let place = samples.length;
  let least = Number.POSITIVE_INFINITY;
  const half = Math.floor(samples.length / 2);
  for (let start = half; start + QUIET <= samples.length; start += QUIET_STEP) {
    let energy = 0;
    for (let at = start; at < start + QUIET; at++) energy += (samples[at] ?? 0) ** 2;
    if (energy > least) continue;
    least = energy;
    place = start + QUIET / 2;
  }
  return place;
}
