/** WAV files of the plain kind are read piece by piece: nobody has to hold an hour of sound. */
import { SAMPLE_RATE } from '../../../domain/calls/calls.ts';
import type { DecodedMedia } from './media-decoder.ts';
import { pcmChunks, type SoundBlock } from './pcm-chunks.ts';
import { pcm16ToMonoFloat, SampleRoom } from './samples.ts';
import { readWavLayout, type WavLayout } from './wav-file.ts';

const HEAD_BYTES = 65_536;
const SAMPLE_BYTES = 2;

/** Null for a file of another kind. */
export async function decodeWavFile(file: File, chunkBytes: number): Promise<DecodedMedia | null> {
  const layout = readWavLayout(
    new Uint8Array(await file.slice(0, HEAD_BYTES).arrayBuffer()),
    file.size,
  );
  if (!layout) return null;
  const frames = layout.length / (layout.channels * SAMPLE_BYTES);
  return {
    durationSec: Math.ceil((frames * SAMPLE_RATE) / layout.sampleRate) / SAMPLE_RATE,
    chunks: pcmChunks(wavBlocks(file, layout), chunkBytes),
  };
}

async function* wavBlocks(
  file: File,
  { offset, length, channels, sampleRate }: WavLayout,
): AsyncGenerator<SoundBlock> {
  const frameBytes = channels * SAMPLE_BYTES;
  const room = new SampleRoom();
  const reader = file
    .slice(offset, offset + length)
    .stream()
    .getReader();
  try {
    /** Of a frame of which the rest comes with the next piece. */
    let begun = new Uint8Array();
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      const pcm = joined(begun, value);
      const whole = pcm.length - (pcm.length % frameBytes);
      begun = pcm.slice(whole);
      yield { samples: pcm16ToMonoFloat(pcm.subarray(0, whole), channels, room), sampleRate };
    }
  } finally {
    await reader.cancel();
  }
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array {
  if (first.length === 0) return second;
  const both = new Uint8Array(first.length + second.length);
  both.set(first);
  both.set(second, first.length);
  return both;
}
