import { BYTES_PER_SAMPLE } from '../audio/call-wav.ts';

const FULL_SCALE = 32_768;
/** In decibels: what is quieter counts as silence. */
const QUIETEST = -60;

/** From 0 to 1, as people hear it: each step up is the same number of decibels. */
export function pcmLevel(pcm: Uint8Array): number {
  const count = Math.floor(pcm.length / BYTES_PER_SAMPLE);
  const samples = new DataView(pcm.buffer, pcm.byteOffset, pcm.length);
  let power = 0;
  for (let at = 0; at < count; at++) {
    power += (samples.getInt16(at * BYTES_PER_SAMPLE, true) / FULL_SCALE) ** 2;
  }
  if (power === 0) return 0;
  const decibels = 10 * Math.log10(power / count);
  return Math.min(Math.max((decibels - QUIETEST) / -QUIETEST, 0), 1);
}
