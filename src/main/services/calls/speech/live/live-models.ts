/** The models as a live draft uses them: phrases are to be had while somebody still speaks. */
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { quietestPlace } from '../engine/long-speech.ts';
import { engineFor, sileroConfig, VAD_WINDOW } from '../engine/sherpa-engine.ts';
import type { Vad } from '../engine/sherpa-library.ts';

const MIN_SILENCE_SECONDS = 0.4;
const MAX_PHRASE_SECONDS = 12;
const BUFFER_SECONDS = 30;

export interface HeardPhrase {
  /** Counted in samples from the first that the detector got. */
  readonly start: number;
  readonly samples: Float32Array;
}

export interface PhraseDetector {
  /** Takes a window of its size and gives the phrases that ended with it. */
  accept(window: Float32Array): HeardPhrase[];
  /** Ends the phrase under way. */
  flush(): HeardPhrase[];
}

export interface LiveModels {
  detector(): PhraseDetector;
  recognize(samples: Float32Array): string;
}

export function sherpaLiveModels(modelsDir: string, threads: number): LiveModels {
  const engine = engineFor(modelsDir, threads);
  const config = sileroConfig(engine.models, MIN_SILENCE_SECONDS, MAX_PHRASE_SECONDS);
  return {
    detector: () => new LiveDetector(new engine.library.Vad(config, BUFFER_SECONDS)),
    // Which language it is takes too long to find out.
    recognize: samples => engine.recognize('parakeet', samples).text,
  };
}

/** The library's detector waits for a pause however long somebody speaks; this one doesn't. */
class LiveDetector implements PhraseDetector {
  readonly #vad: Vad;
  /** Samples since somebody began to speak. */
  #speaking = 0;
  /** Samples that the library's detector got a second time. */
  #repeated = 0;

  constructor(vad: Vad) {
    this.#vad = vad;
  }

  accept(window: Float32Array): HeardPhrase[] {
    this.#vad.acceptWaveform(window);
    const phrases = this.#drain();
    this.#speaking = this.#vad.isDetected() ? this.#speaking + window.length : 0;
    if (this.#speaking < MAX_PHRASE_SECONDS * SAMPLE_RATE) return phrases;
    return [...phrases, ...this.#cut()];
  }

  flush(): HeardPhrase[] {
    this.#vad.flush();
    return this.#drain();
  }

  /** Ends the phrase where it was the quietest, and has the rest begin the next one. */
  #cut(): HeardPhrase[] {
    this.#speaking = 0;
    return this.flush().map(({ start, samples }) => {
      const quiet = quietestPlace(samples, Math.floor(samples.length / 2), samples.length);
      const rest = Math.floor((samples.length - quiet) / VAD_WINDOW) * VAD_WINDOW;
      const end = samples.length - rest;
      this.#repeated += rest;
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
