import { expect, test } from 'vitest';
import { Resampler } from './resampler.ts';

/** A tone through the resampler, in pieces of uneven lengths. */
function resampledTone(hertz: number, inRate: number, outRate: number): readonly number[] {
  const resampler = new Resampler(inRate, outRate);
  const tone = Float32Array.from({ length: inRate }, (_, at) => toneAt(hertz, at / inRate));
  const out: number[] = [];
  for (let at = 0, size = 1; at < tone.length; at += size, size = (size * 7) % 5003) {
    out.push(...resampler.process(tone.subarray(at, at + size)));
  }
  return [...out, ...resampler.flush()];
}

function toneAt(hertz: number, second: number): number {
  return Math.sin(2 * Math.PI * hertz * second);
}

test.each([
  [44_100, 16_000],
  [48_000, 16_000],
  [8000, 16_000],
  [11_025, 16_000],
  [16_000, 16_000],
])('a tone of %i samples a second is the same tone at %i', (inRate, outRate) => {
  const out = resampledTone(1000, inRate, outRate);
  expect(out).toHaveLength(outRate);
  const middle = out.slice(outRate / 4, outRate / 2);
  const errors = middle.map((sample, at) =>
    Math.abs(sample - toneAt(1000, (at + outRate / 4) / outRate)),
  );
  expect(Math.max(...errors)).toBeLessThan(0.001);
});

test('a tone that the new rate can not carry becomes silence, not another tone', () => {
  const middle = resampledTone(9000, 48_000, 16_000).slice(4000, 12_000);
  expect(Math.max(...middle.map(Math.abs))).toBeLessThan(0.001);
});
