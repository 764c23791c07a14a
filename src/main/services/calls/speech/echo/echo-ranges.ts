/** Finds where the microphone only hears the other side: it follows its loudness a little later. */

const MAX_LAG_SECONDS = 0.3;
const MIN_CORRELATION = 0.8;
/** The user's own voice is louder than an echo. */
const MAX_EXCESS_DB = 6;
const WINDOW_SECONDS = 1;
/** The square of 0.001, which is 60 dB below the loudest. */
const SILENT_ENERGY = 1e-6;
const HOP_SECONDS = 0.05;
const FULL_SCALE = 32_768;

export interface EchoRange {
  readonly start: number;
  readonly end: number;
}

/** How loud each 50 ms are, from 0 to 1. */
export function envelope(samples: Int16Array, sampleRate: number): number[] {
  const hop = Math.round(sampleRate * HOP_SECONDS);
  const levels: number[] = [];
  for (let start = 0; start < samples.length; start += hop) {
    const end = Math.min(start + hop, samples.length);
    let sum = 0;
    for (let at = start; at < end; at++) sum += (samples[at] ?? 0) ** 2;
    levels.push(Math.sqrt(sum / (end - start)) / FULL_SCALE);
  }
  return levels;
}

/** Both envelopes begin at the same time. The ranges are in order and apart, in seconds. */
export function echoRanges(
  me: readonly number[],
  them: readonly number[],
  hop = HOP_SECONDS,
): EchoRange[] {
  const length = Math.min(me.length, them.length);
  const size = Math.min(length, Math.max(2, Math.round(WINDOW_SECONDS / hop)));
  if (size < 2) return [];
  const step = Math.max(1, Math.floor(size / 2));
  const maxLag = Math.round(MAX_LAG_SECONDS / hop);
  const ranges: { start: number; end: number }[] = [];
  for (const from of windowStarts(length, size, step)) {
    if (!isEcho(me, them, from, size, maxLag)) continue;
    const range = { start: from * hop, end: (from + size) * hop };
    const last = ranges.at(-1);
    if (last && range.start <= last.end) last.end = Math.max(last.end, range.end);
    else ranges.push(range);
  }
  return ranges;
}

/** How many seconds of the span lie in the ranges. */
export function echoSeconds(ranges: readonly EchoRange[], start: number, end: number): number {
  return ranges.reduce(
    (sum, range) => sum + Math.max(0, Math.min(end, range.end) - Math.max(start, range.start)),
    0,
  );
}

/** The last window ends with the envelopes. */
function windowStarts(length: number, size: number, step: number): number[] {
  const starts: number[] = [];
  for (let start = 0; start + size <= length; start += step) starts.push(start);
  if ((starts.at(-1) ?? 0) + size < length) starts.push(length - size);
  return starts;
}

function isEcho(
  me: readonly number[],
  them: readonly number[],
  start: number,
  size: number,
  maxLag: number,
): boolean {
  if (energy(me, start, size) < SILENT_ENERGY) return false;
  for (let lag = 0; lag <= maxLag; lag++) {
    // At the very start, the other side has nothing yet that could be heard.
    const from = Math.max(start, lag);
    const length = start + size - from;
    if (length < 2) return false;
    const mine = energy(me, from, length);
    const theirs = energy(them, from - lag, length);
    if (mine < SILENT_ENERGY || theirs < SILENT_ENERGY) continue;
    if (10 * Math.log10(mine / theirs) > MAX_EXCESS_DB) continue;
    if (correlation(me, from, them, from - lag, length) >= MIN_CORRELATION) return true;
  }
  return false;
}

function correlation(
  a: readonly number[],
  startA: number,
  b: readonly number[],
  startB: number,
  length: number,
): number {
  const meanA = mean(a, startA, length);
  const meanB = mean(b, startB, length);
  let product = 0;
  let squaresA = 0;
  let squaresB = 0;
  for (let at = 0; at < length; at++) {
    const offA = (a[startA + at] ?? 0) - meanA;
    const offB = (b[startB + at] ?? 0) - meanB;
    product += offA * offB;
    squaresA += offA ** 2;
    squaresB += offB ** 2;
  }
  // A steady level follows nothing.
  if (squaresA <= 1e-12 || squaresB <= 1e-12) return 0;
  return product / Math.sqrt(squaresA * squaresB);
}

function mean(values: readonly number[], start: number, length: number): number {
  let sum = 0;
  for (let at = start; at < start + length; at++) sum += values[at] ?? 0;
  return sum / length;
}

function energy(values: readonly number[], start: number, length: number): number {
  let sum = 0;
  for (let at = start; at < start + length; at++) sum += (values[at] ?? 0) ** 2;
  return sum / length;
}
