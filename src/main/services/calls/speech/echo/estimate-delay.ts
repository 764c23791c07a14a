/** Finds out how much later the microphone hears what the computer plays. */
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { Fft } from './fft.ts';

export const MAX_DELAY_SECONDS = 0.8;
/** Samples by which estimates may differ and still agree. */
const AGREEMENT = 32;
/** How far the best place has to stand out. */
const CLEAR_PEAK = 8;

/** Both begin at the same time. */
export interface DelayWindow {
  readonly microphone: Float32Array;
  readonly reference: Float32Array;
}

/** The delay in samples on which the windows agree; null when they don't. */
export function estimateDelay(windows: readonly DelayWindow[], rate = SAMPLE_RATE): number | null {
  const maxDelay = Math.round(MAX_DELAY_SECONDS * rate);
  const delays = windows
    .map(window => delayIn(window, maxDelay))
    .filter(delay => delay !== null)
    .toSorted((a, b) => a - b);
  const median = delays[Math.floor(delays.length / 2)];
  if (median === undefined) return null;
  const agreeing = delays.filter(delay => Math.abs(delay - median) <= AGREEMENT).length;
  return agreeing >= 2 && agreeing >= windows.length / 2 ? median : null;
}

/** Compares the phases of all tones: that tells a delay whatever was said. */
function delayIn({ microphone, reference }: DelayWindow, maxDelay: number): number | null {
  const fft = new Fft(2 ** Math.ceil(Math.log2(microphone.length + maxDelay + 1)));
  const heard = new Float64Array(fft.size);
  const heardIm = new Float64Array(fft.size);
  const played = new Float64Array(fft.size);
  const playedIm = new Float64Array(fft.size);
  heard.set(microphone);
  played.set(reference);
  fft.forward(heard, heardIm);
  fft.forward(played, playedIm);
  for (let bin = 0; bin < fft.size; bin++) {
    const a = heard[bin] ?? 0;
    const b = heardIm[bin] ?? 0;
    const c = played[bin] ?? 0;
    const d = playedIm[bin] ?? 0;
    const re = a * c + b * d;
    const im = b * c - a * d;
    const size = Math.sqrt(re * re + im * im) + 1e-12;
    heard[bin] = re / size;
    heardIm[bin] = im / size;
  }
  fft.inverse(heard, heardIm);
  let sum = 0;
  let peak = Number.NEGATIVE_INFINITY;
  let delay = 0;
  for (let lag = 0; lag <= maxDelay; lag++) {
    const value = heard[lag] ?? 0;
    sum += Math.abs(value);
    if (value <= peak) continue;
    peak = value;
    delay = lag;
  }
  return peak > (CLEAR_PEAK * sum) / (maxDelay + 1) ? delay : null;
}
