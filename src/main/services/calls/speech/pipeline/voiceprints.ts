/** Voices, compared by a row of numbers that a model makes of their sound. */
import type { AudioChannel } from '../../../../../domain/calls/recording.ts';
import type { CallAudio } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import type { SpeechEngine, Stretch } from '../engine/speech-engine.ts';

/** More than this makes no better print. */
const VOICEPRINT_SECONDS = 30;
/** From here on two prints are of one voice. */
export const SAME_VOICE_SIMILARITY = 0.6;

export interface Voice {
  /** Null for too little sound. */
  readonly print: Float32Array | null;
  /** How much sound it was made of. */
  readonly seconds: number;
}

/** From 1 for the same to -1; 0 when one of them says nothing. */
export function cosine(a: Float32Array, b: Float32Array): number {
  let product = 0;
  let squaresA = 0;
  let squaresB = 0;
  for (let at = 0; at < Math.min(a.length, b.length); at++) {
    const x = a[at] ?? 0;
    const y = b[at] ?? 0;
    product += x * y;
    squaresA += x * x;
    squaresB += y * y;
  }
  const norm = Math.sqrt(squaresA) * Math.sqrt(squaresB);
  return norm === 0 ? 0 : product / norm;
}

/** Makes the print of the longest pieces. */
export function voiceOf(
  audio: CallAudio,
  channel: AudioChannel,
  pieces: readonly Stretch[],
  engine: SpeechEngine,
): Voice {
  if (!engine.voiceprint) return { print: null, seconds: 0 };
  const wanted = VOICEPRINT_SECONDS * SAMPLE_RATE;
  const sound = new Float32Array(wanted);
  let held = 0;
  for (const { start, end } of pieces.toSorted((a, b) => b.end - b.start - (a.end - a.start))) {
    const from = Math.floor(start * SAMPLE_RATE);
    const part = audio.samples(channel, from, end * SAMPLE_RATE).subarray(0, wanted - held);
    sound.set(part, held);
    held += part.length;
    if (held === wanted) break;
  }
  const print = held > 0 ? engine.voiceprint(sound.subarray(0, held)) : null;
  return { print, seconds: held / SAMPLE_RATE };
}
