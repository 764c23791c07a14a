import { expect, test } from 'vitest';
import { TrackAligner } from './track-aligner.ts';

const plain = (chunks: ReturnType<TrackAligner['take']>) =>
  chunks.map(({ me, them }) => `${[...me].join('')}|${[...them].join('')}`);

test('a channel that stops is silent, and drops what comes too late', () => {
  const aligner = new TrackAligner(2, 2);
  aligner.push('me', Float32Array.of(1, 1, 1, 1));
  expect(plain(aligner.take())).toEqual([]);
  aligner.push('me', Float32Array.of(1));
  expect(plain(aligner.take())).toEqual(['11|00', '11|00']);
  // Five of these were silence by now.
  aligner.push('them', Float32Array.of(7, 7, 7, 7, 7, 2, 3));
  aligner.push('me', Float32Array.of(4, 5));
  expect(plain(aligner.take())).toEqual(['14|02']);
  aligner.push('me', Float32Array.of(6));
  expect(plain(aligner.rest())).toEqual(['56|30']);
});
