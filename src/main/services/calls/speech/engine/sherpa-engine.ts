/** The speech models of this computer, each loaded when it is first needed. */
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { InstalledModels } from '../models/installed-models.ts';
import { defaultThreads } from './default-threads.ts';
import { type HeardPhrase, PhraseDetector, VAD_WINDOW } from './phrase-detector.ts';
import {
  type Diarization,
  type EmbeddingExtractor,
  type LanguageIdentifier,
  loadSherpa,
  type Recognizer,
  type SherpaLibrary,
  type VadConfig,
} from './sherpa-library.ts';
import type { Recognized, RecognizerName, SpeechEngine, Stretch, Turn } from './speech-engine.ts';
import { Windows } from './windows.ts';

const MAX_SPEECH_SECONDS = 20;
const VAD_BUFFER_SECONDS = 60;
const FEATURES: Readonly<Record<RecognizerName, number>> = { gigaam: 64, parakeet: 128 };

const engines = new Map<string, SherpaEngine>();

/** Every job of this process shares the loaded models. */
export function engineFor(modelsDir: string, threads = defaultThreads()): SherpaEngine {
  const key = JSON.stringify([modelsDir, threads]);
  const engine = engines.get(key) ?? new SherpaEngine(modelsDir, threads);
  engines.set(key, engine);
  return engine;
}

export class SherpaEngine implements SpeechEngine {
  readonly library: SherpaLibrary;
  readonly models: InstalledModels;
  readonly #threads: number;
  readonly #recognizers = new Map<RecognizerName, Recognizer>();
  #diarization: Diarization | undefined;
  #extractor: EmbeddingExtractor | undefined;
  #identifier: LanguageIdentifier | undefined;

  constructor(modelsDir: string, threads: number, library: SherpaLibrary = loadSherpa()) {
    this.models = new InstalledModels(modelsDir);
    this.#threads = threads;
    this.library = library;
  }

  speech(blocks: Iterable<Float32Array>): Stretch[] {
    const config = sileroConfig(this.models, 0.5, MAX_SPEECH_SECONDS);
    // A detector holds the state of one track.
    const vad = new this.library.Vad(config, VAD_BUFFER_SECONDS);
    const detector = new PhraseDetector(vad, MAX_SPEECH_SECONDS);
    const stretches: Stretch[] = [];
    let received = 0;
    const keep = (phrases: readonly HeardPhrase[]) => {
      for (const { start, samples } of phrases) {
        // The silence that fills the last window is no part of the track.
        const end = Math.min(start + samples.length, received);
        if (start < end) stretches.push({ start: start / SAMPLE_RATE, end: end / SAMPLE_RATE });
      }
    };
    const windows = new Windows(VAD_WINDOW, window => keep(detector.accept(window)));
    for (const block of blocks) {
      received += block.length;
      windows.push(block);
    }
    windows.finish();
    keep(detector.flush());
    return stretches;
  }

  speakers(samples: Float32Array): Turn[] {
    this.#diarization ??= new this.library.OfflineSpeakerDiarization({
      segmentation: {
        pyannote: { model: this.models.file('segmentation') },
        numThreads: this.#threads,
      },
      embedding: { model: this.models.file('embedding'), numThreads: this.#threads },
      // A lower threshold tells more speakers apart.
      clustering: { numClusters: -1, threshold: 0.4 },
      minDurationOn: 0.3,
      minDurationOff: 0.5,
    });
    const turns = this.#diarization.process(samples);
    return turns.map(({ start, end, speaker }) => ({ start, end, speaker }));
  }

  voiceprint(samples: Float32Array): Float32Array | null {
    this.#extractor ??= new this.library.SpeakerEmbeddingExtractor({
      model: this.models.file('embedding'),
      numThreads: this.#threads,
      debug: false,
    });
    const stream = this.#extractor.createStream();
    stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
    stream.inputFinished();
    if (!this.#extractor.isReady(stream)) return null;
    return Float32Array.from(this.#extractor.compute(stream, false));
  }

  language(samples: Float32Array): string | null {
    this.#identifier ??= new this.library.SpokenLanguageIdentification({
      whisper: {
        encoder: this.models.file('languageEncoder'),
        decoder: this.models.file('languageDecoder'),
      },
      numThreads: this.#threads,
      debug: false,
    });
    const stream = this.#identifier.createStream();
    stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
    const code = this.#identifier.compute(stream).trim();
    return /^[a-z]{2,3}$/.test(code) ? code : null;
  }

  recognize(name: RecognizerName, samples: Float32Array): Recognized {
    const recognizer = this.#recognizer(name);
    const stream = recognizer.createStream();
    stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
    recognizer.decode(stream);
    const { text = '', tokens = [], timestamps = [] } = recognizer.getResult(stream);
    return { text, tokens, timestamps };
  }

  #recognizer(name: RecognizerName): Recognizer {
    const loaded = this.#recognizers.get(name);
    if (loaded) return loaded;
    const recognizer = new this.library.OfflineRecognizer({
      featConfig: { sampleRate: SAMPLE_RATE, featureDim: FEATURES[name] },
      modelConfig: {
        transducer: {
          encoder: this.models.file(`${name}Encoder`),
          decoder: this.models.file(`${name}Decoder`),
          joiner: this.models.file(`${name}Joiner`),
        },
        tokens: this.models.file(`${name}Tokens`),
        modelType: 'nemo_transducer',
        numThreads: this.#threads,
        debug: false,
      },
      decodingMethod: 'greedy_search',
    });
    this.#recognizers.set(name, recognizer);
    return recognizer;
  }
}

/** Fails for a damaged detector, which the library would take and then hear nothing with. */
export function sileroConfig(
  models: InstalledModels,
  minSilence: number,
  maxSpeech: number,
): VadConfig {
  return {
    sileroVad: {
      model: models.checkedFile('vad'),
      threshold: 0.5,
      minSilenceDuration: minSilence,
      minSpeechDuration: 0.25,
      windowSize: VAD_WINDOW,
      maxSpeechDuration: maxSpeech,
    },
    sampleRate: SAMPLE_RATE,
    numThreads: 1,
    debug: false,
  };
}
