/** Voices for recordings: plain enough to be made here, and still speech to a detector. */
import { SPEAKER_TONES } from './small-models.ts';

const SAMPLE_RATE = 16_000;
const SYLLABLES_PER_SECOND = 4;
/** The resonances of five vowels, in Hz. */
const VOWELS = [
  [730, 1090, 2440],
  [270, 2290, 3010],
  [300, 870, 2240],
  [530, 1840, 2480],
  [570, 840, 2410],
] as const;
const WIDTHS = [80, 100, 140];
const LOUDNESS = [0.1, 0.05, 0.025];

export interface Speech {
  /** Seconds. */
  readonly from: number;
  readonly to: number;
  /** Which of the small models' speakers it is. */
  readonly speaker?: 0 | 1 | 2;
  readonly pitch?: number;
  readonly volume?: number;
}

/** A track of so many seconds on which this is said, from -1 to 1. */
export function voices(seconds: number, speeches: readonly Speech[]): Float32Array {
  const track = new Float32Array(seconds * SAMPLE_RATE);
  for (const speech of speeches) speak(track, speech);
  return track;
}

function speak(
  track: Float32Array,
  { from, to, speaker = 0, pitch = 120, volume = 1 }: Speech,
): void {
  const resonators = WIDTHS.map(() => [0, 0] as [number, number]);
  let cycle = 0;
  for (let at = Math.round(from * SAMPLE_RATE); at < to * SAMPLE_RATE; at++) {
    const seconds = at / SAMPLE_RATE - from;
    const syllable = seconds * SYLLABLES_PER_SECOND;
    const vowel = VOWELS[Math.floor(syllable) % VOWELS.length] ?? VOWELS[0];
    const open = Math.sqrt(Math.sin(Math.PI * Math.min(1, (syllable % 1) / 0.9)));
    cycle += (pitch * (1 + 0.1 * Math.sin(4.4 * seconds))) / SAMPLE_RATE;
    const pulse = cycle >= 1 ? 1 : 0;
    cycle %= 1;
    let sound = 0.01 * Math.sin((2 * Math.PI * SPEAKER_TONES[speaker] * at) / SAMPLE_RATE);
    for (const [index, memory] of resonators.entries()) {
      const decay = Math.exp((-Math.PI * (WIDTHS[index] ?? 0)) / SAMPLE_RATE);
      const turn = Math.cos((2 * Math.PI * (vowel[index] ?? 0)) / SAMPLE_RATE);
      const value = pulse + 2 * decay * turn * memory[0] - decay ** 2 * memory[1];
      memory[1] = memory[0];
      memory[0] = value;
      sound += open * (LOUDNESS[index] ?? 0) * value;
    }
    track[at] = (track[at] ?? 0) + volume * sound;
  }
}

/** The two sides of a call as its file keeps them. */
export function interleaved(me: Float32Array, them: Float32Array): Int16Array {
  const pcm = new Int16Array(2 * me.length);
  for (let at = 0; at < me.length; at++) {
    pcm[2 * at] = Math.round((me[at] ?? 0) * 32_767);
    pcm[2 * at + 1] = Math.round((them[at] ?? 0) * 32_767);
  }
  return pcm;
}
