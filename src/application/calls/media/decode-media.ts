/** Sound files and films of all kinds that the browser can decode, packet by packet. */
import {
  ADTS,
  type AudioSample,
  AudioSampleSink,
  BlobSource,
  FLAC,
  Input,
  type InputAudioTrack,
  MATROSKA,
  MP3,
  MP4,
  OGG,
  QTFF,
  WAVE,
  WEBM,
} from 'mediabunny';
import type { DecodedMedia } from './media-decoder.ts';
import { pcmChunks, type SoundBlock } from './pcm-chunks.ts';
import { SampleRoom } from './samples.ts';

/** Only what stands in the file itself: others would have us fetch addresses that it names. */
const FORMATS = [MP3, MP4, QTFF, WEBM, MATROSKA, OGG, FLAC, WAVE, ADTS];

export async function decodeMediaFile(file: File, chunkBytes: number): Promise<DecodedMedia> {
  const input = new Input({ formats: FORMATS, source: new BlobSource(file) });
  try {
    const track = await input.getPrimaryAudioTrack();
    if (!track) throw new Error('the file has no sound');
    if (!(await track.canDecode())) throw new Error('the browser lacks the codec');
    const durationSec = (await track.computeDuration()) - (await track.getFirstTimestamp());
    return { durationSec, chunks: pcmChunks(trackBlocks(input, track), chunkBytes) };
  } catch (error) {
    input.dispose();
    throw error;
  }
}

async function* trackBlocks(input: Input, track: InputAudioTrack): AsyncGenerator<SoundBlock> {
  const rooms = { mono: new SampleRoom(), channel: new SampleRoom() };
  try {
    for await (const sample of new AudioSampleSink(track).samples()) {
      const block = { samples: monoOf(sample, rooms), sampleRate: sample.sampleRate };
      sample.close();
      yield block;
    }
  } finally {
    input.dispose();
  }
}

function monoOf(
  sample: AudioSample,
  rooms: Readonly<Record<'mono' | 'channel', SampleRoom>>,
): Float32Array {
  const { numberOfFrames, numberOfChannels } = sample;
  const mono = rooms.mono.take(numberOfFrames).fill(0);
  const channel = rooms.channel.take(numberOfFrames);
  for (let planeIndex = 0; planeIndex < numberOfChannels; planeIndex += 1) {
    sample.copyTo(channel, { planeIndex, format: 'f32-planar' });
    for (let at = 0; at < numberOfFrames; at += 1) {
      mono[at] = (mono[at] ?? 0) + (channel[at] ?? 0) / numberOfChannels;
    }
  }
  return mono;
}
