import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import type { SpeechEngine } from './speech-engine.ts';

const SECONDS = 10;

/** Tells for how many seconds this computer works on a second of sound. */
export function measure(engine: SpeechEngine): number {
  const sound = syntheticSpeech();
  const first = (seconds: number) => sound.subarray(0, seconds * SAMPLE_RATE);
  // Loading the models isn't part of the work.
  engine.recognize('gigaam', first(1));
  engine.language(first(1));
  engine.speakers(first(3));
  const started = performance.now();
  engine.speech([sound]);
  engine.speakers(sound);
  engine.language(sound);
  engine.recognize('gigaam', sound);
  return (performance.now() - started) / 1000 / SECONDS;
}

/** A hum in the rhythm of syllables, the same every time. */
function syntheticSpeech(): Float32Array {
  const sound = new Float32Array(SECONDS * SAMPLE_RATE);
  let seed = 1;
  for (let at = 0; at < sound.length; at++) {
    seed = (seed * 1_103_515_245 + 12_345) % 2 ** 31;
    const noise = seed / 2 ** 31 - 0.5;
    const turn = (2 * Math.PI * at) / SAMPLE_RATE;
    const syllable = 0.5 + 0.5 * Math.sin(turn * 4);
    const voice = Math.sin(turn * 180) + 0.5 * Math.sin(turn * 720) + 0.2 * noise;
    sound[at] = 0.3 * syllable * voice;
  }
  return sound;
}
