/** The models as a live draft uses them. */
import { PhraseDetector } from '../engine/phrase-detector.ts';
import { engineFor, sileroConfig } from '../engine/sherpa-engine.ts';

const MIN_SILENCE_SECONDS = 0.4;
const MAX_PHRASE_SECONDS = 12;
const BUFFER_SECONDS = 30;

export interface LiveModels {
  /** For one track. */
  detector(): PhraseDetector;
  recognize(samples: Float32Array): string;
}

export function sherpaLiveModels(modelsDir: string, threads: number): LiveModels {
  const engine = engineFor(modelsDir, threads);
  const config = sileroConfig(engine.models, MIN_SILENCE_SECONDS, MAX_PHRASE_SECONDS);
  return {
    detector: () =>
      new PhraseDetector(new engine.library.Vad(config, BUFFER_SECONDS), MAX_PHRASE_SECONDS),
    // Which language it is takes too long to find out.
    recognize: samples => engine.recognize('parakeet', samples).text,
  };
}
