import { SAMPLE_RATE } from '../../../domain/calls/calls.ts';
import { Resampler } from './resampler.ts';
import { pcm16FromFloat } from './samples.ts';

/** A piece of sound, of one channel. It holds until the next one is asked for. */
export interface SoundBlock {
  readonly samples: Float32Array;
  readonly sampleRate: number;
}

/** The sound as transcription takes it, in chunks of that size; the last one may be shorter. */
export async function* pcmChunks(
  blocks: AsyncIterable<SoundBlock>,
  chunkBytes: number,
): AsyncGenerator<Uint8Array> {
  const size = Math.floor(chunkBytes / Int16Array.BYTES_PER_ELEMENT);
  let chunk = new Int16Array(size);
  let filled = 0;
  function* pour(samples: Float32Array) {
    for (let at = 0; at < samples.length; ) {
      const part = samples.subarray(at, at + size - filled);
      pcm16FromFloat(part, chunk.subarray(filled));
      filled += part.length;
      at += part.length;
      if (filled < size) return;
      yield new Uint8Array(chunk.buffer);
      chunk = new Int16Array(size);
      filled = 0;
    }
  }

  let rate = SAMPLE_RATE;
  let resampler = new Resampler(rate, SAMPLE_RATE);
  for await (const { samples, sampleRate } of blocks) {
    if (sampleRate !== rate) {
      yield* pour(resampler.flush());
      rate = sampleRate;
      resampler = new Resampler(rate, SAMPLE_RATE);
    }
    yield* pour(resampler.process(samples));
  }
  yield* pour(resampler.flush());
  if (filled > 0) yield new Uint8Array(chunk.slice(0, filled).buffer);
}
