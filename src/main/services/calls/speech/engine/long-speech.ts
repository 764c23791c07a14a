/** Speech without a pause, cut where it is the quietest. */

const HOP = 800;
const FRAME = 1600;

/** Gives pieces of at most `longest` samples, none of which is needlessly short. */
export function cutLongSpeech(samples: Float32Array, longest: number): Float32Array[] {
  const pieces: Float32Array[] = [];
  let rest = samples;
  while (rest.length > longest) {
    const cut = quietestPlace(rest, Math.floor(longest / 2), longest);
    pieces.push(rest.subarray(0, cut));
    rest = rest.subarray(cut);
  }
  return [...pieces, rest];
}

/** A place between `from` and `to`, both in samples. */
export function quietestPlace(samples: Float32Array, from: number, to: number): number {
  let place = to;
  let least = Number.POSITIVE_INFINITY;
  for (let start = from; start + FRAME <= to; start += HOP) {
    let energy = 0;
    for (let at = start; at < start + FRAME; at++) energy += (samples[at] ?? 0) ** 2;
    if (energy > least) continue;
    least = energy;
    place = start + FRAME / 2;
  }
  return place;
}
