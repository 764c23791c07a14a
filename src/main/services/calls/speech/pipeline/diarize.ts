/** Tells the speakers of the other side apart, in parts that fit into memory. */
import type { CallAudio } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import type { SpeechEngine, Stretch, Turn } from '../engine/speech-engine.ts';
import { KnownVoices } from './known-voices.ts';
import { voiceOf } from './voiceprints.ts';

const WINDOW_SECONDS = 600;

export interface DiarizeOptions {
  readonly engine: SpeechEngine;
  /** Gets the share that is done. May throw to end the work. */
  readonly onProgress: (done: number) => Promise<void>;
  readonly windowSeconds?: number;
}

/** The numbers of the speakers hold for the whole call. `speech`: where somebody speaks at all. */
export async function diarize(
  audio: CallAudio,
  speech: readonly Stretch[],
  { engine, onProgress, windowSeconds = WINDOW_SECONDS }: DiarizeOptions,
): Promise<Turn[]> {
  const windows = windowsWith(speech, audio.frames / SAMPLE_RATE, windowSeconds);
  // Without prints nobody can be recognised, and each part has speakers of its own.
  const known = windows.length > 1 && engine.voiceprint ? new KnownVoices() : null;
  const turns: Turn[] = [];
  let speakers = 0;
  for (const [index, window] of windows.entries()) {
    const samples = audio.samples('them', window.start * SAMPLE_RATE, window.end * SAMPLE_RATE);
    const found = engine.speakers(samples).map(({ start, end, speaker }) => ({
      start: start + window.start,
      end: Math.min(window.end, end + window.start),
      speaker,
    }));
    const locals = [...new Set(found.map(({ speaker }) => speaker))];
    const numbers = known
      ? known.match(
          locals.map(local => {
            const own = found.filter(({ speaker }) => speaker === local);
            return voiceOf(audio, 'them', own, engine);
          }),
        )
      : locals.map((_, at) => speakers + at);
    speakers += locals.length;
    for (const turn of found) {
      turns.push({ ...turn, speaker: numbers[locals.indexOf(turn.speaker)] ?? 0 });
    }
    await onProgress((index + 1) / windows.length);
  }
  return turns;
}

/** Leaves out the parts in which nobody speaks. */
function windowsWith(speech: readonly Stretch[], seconds: number, length: number): Stretch[] {
  const windows: Stretch[] = [];
  for (let start = 0; start < seconds; start += length) {
    const end = Math.min(seconds, start + length);
    if (speech.some(stretch => stretch.end > start && stretch.start < end)) {
      windows.push({ start, end });
    }
  }
  return windows;
}
