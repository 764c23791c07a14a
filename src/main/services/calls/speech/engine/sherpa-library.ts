/** The part that we use of the library that runs the speech models. Only the worker may load it. */
import { createRequire } from 'node:module';

interface Waveform {
  readonly samples: Float32Array;
  readonly sampleRate: number;
}

interface Stream {
  acceptWaveform(wave: Waveform): void;
}

interface Common {
  readonly numThreads: number;
  readonly debug?: boolean;
}

export interface VadConfig extends Common {
  readonly sileroVad: {
    readonly model: string;
    readonly threshold: number;
    readonly minSilenceDuration: number;
    readonly minSpeechDuration: number;
    readonly windowSize: number;
    readonly maxSpeechDuration: number;
  };
  readonly sampleRate: number;
}

export interface Vad {
  acceptWaveform(window: Float32Array): void;
  /** Whether somebody speaks now. */
  isDetected(): boolean;
  isEmpty(): boolean;
  /** `external` shares the library's own memory, which Node.js takes only once for each address. */
  front(external: boolean): { readonly start: number; readonly samples: Float32Array };
  pop(): void;
  flush(): void;
}

interface EmbeddingConfig extends Common {
  readonly model: string;
}

export interface Diarization {
  process(samples: Float32Array): readonly {
    readonly start: number;
    readonly end: number;
    readonly speaker: number;
  }[];
}

export interface EmbeddingExtractor {
  createStream(): Stream & { inputFinished(): void };
  isReady(stream: Stream): boolean;
  compute(stream: Stream, external: boolean): Float32Array;
}

export interface LanguageIdentifier {
  createStream(): Stream;
  compute(stream: Stream): string;
}

export interface Recognizer {
  createStream(): Stream;
  decode(stream: Stream): void;
  getResult(stream: Stream): {
    readonly text?: string;
    readonly tokens?: readonly string[];
    readonly timestamps?: readonly number[];
  };
}

export interface SherpaLibrary {
  readonly Vad: new (config: VadConfig, bufferSeconds: number) => Vad;
  readonly OfflineSpeakerDiarization: new (config: {
    readonly segmentation: Common & { readonly pyannote: { readonly model: string } };
    readonly embedding: EmbeddingConfig;
    readonly clustering: { readonly numClusters: number; readonly threshold: number };
    readonly minDurationOn: number;
    readonly minDurationOff: number;
  }) => Diarization;
  readonly SpeakerEmbeddingExtractor: new (config: EmbeddingConfig) => EmbeddingExtractor;
  readonly SpokenLanguageIdentification: new (
    config: Common & { readonly whisper: { readonly encoder: string; readonly decoder: string } },
  ) => LanguageIdentifier;
  readonly OfflineRecognizer: new (config: {
    readonly featConfig: { readonly sampleRate: number; readonly featureDim: number };
    readonly modelConfig: Common & {
      readonly transducer: {
        readonly encoder: string;
        readonly decoder: string;
        readonly joiner: string;
      };
      readonly tokens: string;
      readonly modelType: string;
    };
    readonly decodingMethod: string;
  }) => Recognizer;
}

export function loadSherpa(): SherpaLibrary {
  return createRequire(import.meta.url)('sherpa-onnx-node');
}
