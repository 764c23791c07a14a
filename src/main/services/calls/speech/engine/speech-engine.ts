/** What the speech models can do. All sound is 16 kHz, mono, from -1 to 1; all times are seconds. */

/** Gigaam reads Russian, parakeet every other language. */
export type RecognizerName = 'gigaam' | 'parakeet';

export interface Stretch {
  readonly start: number;
  readonly end: number;
}

/** The number of a speaker says nothing beyond the answer that it came with. */
export interface Turn extends Stretch {
  readonly speaker: number;
}

export interface Recognized {
  readonly text: string;
  readonly tokens: readonly string[];
  /** When each token begins. */
  readonly timestamps: readonly number[];
}

export interface SpeechEngine {
  /** Finds where somebody speaks in a track that comes block by block. */
  speech(blocks: Iterable<Float32Array>): readonly Stretch[];
  speakers(samples: Float32Array): readonly Turn[];
  /** Null for too little sound. */
  voiceprint?(samples: Float32Array): Float32Array | null;
  /** A code of two or three letters. */
  language(samples: Float32Array): string | null;
  recognize(name: RecognizerName, samples: Float32Array): Recognized;
}
