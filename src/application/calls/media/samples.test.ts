import { expect, test } from 'vitest';
import { pcm16FromFloat, pcm16ToMonoFloat } from './samples.ts';

test('two channels become their middle, wherever their bytes lie', () => {
  const pcm = Int16Array.of(-0x8000, -0x8000, 0x7fff, -0x7fff, 0x4000, 0);
  const file = new Uint8Array(pcm.byteLength + 1);
  file.set(new Uint8Array(pcm.buffer), 1);
  expect([...pcm16ToMonoFloat(file.subarray(1), 2)]).toEqual([-1, 0, 0.25]);
  expect([...pcm16ToMonoFloat(file.subarray(1), 1)].slice(4)).toEqual([0.5, 0]);
});

test('what is too loud is cut, and does not turn over', () => {
  expect([...pcm16FromFloat(Float32Array.of(-2, -1, 0.5, 1, 1.5))]).toEqual([
    -32_768, -32_768, 16_384, 32_767, 32_767,
  ]);
});
