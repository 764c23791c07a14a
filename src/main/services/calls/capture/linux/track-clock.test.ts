import { expect, test } from 'vitest';
import { TrackClock } from './track-clock.ts';

/** When so many milliseconds of sound arrive. */
type Arrival = readonly [at: number, length: number];

const steady = (from: number, to: number): readonly Arrival[] =>
  Array.from({ length: (to - from) / 50 }, (_, count) => [from + (count + 1) * 50, 50]);

/** What is handed on until `end`: the milliseconds of sound (above zero) and of silence (below). */
function handedOn(arrivals: readonly Arrival[], end: number): readonly number[] {
  const clock = new TrackClock(0, 0);
  const parts: number[] = [];
  const add = (length: number) => {
    const last = parts.at(-1) ?? 0;
    if (last * length > 0) parts[parts.length - 1] = last + length;
    else if (length !== 0) parts.push(length);
  };
  for (let now = 0; now <= end; now += 10) {
    const sounds = arrivals
      .filter(([at]) => at === now)
      .map(([, length]) => clock.hear(new Int16Array(length * 16), now));
    if (now % 100 === 0) sounds.push(clock.tick(now));
    for (const sound of sounds) {
      add(-(sound?.silence ?? 0) / 16);
      add((sound?.samples.length ?? 0) / 16);
    }
  }
  return parts;
}

test.each([
  ['comes steadily', steady(100, 2000), 2000, [1900]],
  ['begins later', steady(600, 2000), 2000, [-500, 1400]],
  ['stumbles', [...steady(100, 1000), ...steady(1200, 2000)], 2000, [1700]],
  ['misses half a second', [...steady(100, 1000), ...steady(1500, 2500)], 2500, [900, -500, 1000]],
  ['stops', steady(100, 1000), 4000, [900, -2100]],
  [
    'comes all at once after a stall',
    // Two seconds were given up as silence by then.
    [...steady(100, 1000), [4000, 3000], ...steady(4000, 5000)],
    5000,
    [900, -2000, 2000],
  ],
  [
    'is read late, part by part',
    [...steady(100, 1000), [1900, 300], [1910, 300], [1920, 300], ...steady(1900, 2900)],
    2900,
    [2800],
  ],
] as const)('sound that %s keeps its place', (_, arrivals, end, parts) => {
  expect(handedOn(arrivals, end)).toEqual(parts);
});
