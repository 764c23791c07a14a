/** Writes the two sides of a call as files of their own, for a service that hears one at a time. */
import { type FileHandle, open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { AudioChannel } from '../../../../domain/calls/recording.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import {
  BYTES_PER_SAMPLE,
  callFile,
  HEAD_BYTES,
  parseWavHeader,
  READ_BLOCK_FRAMES,
  readInto,
  SAMPLE_RATE,
  WAV_HEADER_BYTES,
  type WavInfo,
  wavHeader,
  writeExact,
} from './call-wav.ts';

/** A side whose samples never exceed this is silent. */
const SILENT_LEVEL = 64;
const CHANNELS = ['me', 'them'] as const;

export interface SplitTracks extends Readonly<Record<AudioChannel, string | null>> {
  readonly seconds: number;
}

/** A side that is silent has no file. Leaves none behind when it fails. */
export async function splitToMonoFiles(
  file: string,
  dir: string,
  signal: AbortSignal,
): Promise<SplitTracks> {
  const input = await open(file, 'r');
  const tracks: Track[] = [];
  let isComplete = false;
  try {
    for (const channel of CHANNELS) {
      const path = join(dir, `track-${channel}.wav`);
      tracks.push({ channel, path, output: await open(path, 'w', 0o600), isLoud: false });
    }
    const info = callFile((await infoOf(input)) ?? unreadable());
    const frames = info.dataBytes / (info.channels * BYTES_PER_SAMPLE);
    await copyTracks(input, info, frames, tracks, signal);
    isComplete = true;
    const pathOf = (side: AudioChannel) =>
      tracks.find(({ channel, isLoud }) => channel === side && isLoud)?.path ?? null;
    return { me: pathOf('me'), them: pathOf('them'), seconds: frames / SAMPLE_RATE };
  } finally {
    await input.close();
    for (const { path, output, isLoud } of tracks) {
      await output.close();
      if (!isComplete || !isLoud) await rm(path, { force: true });
    }
  }
}

interface Track {
  readonly channel: AudioChannel;
  readonly path: string;
  readonly output: FileHandle;
  isLoud: boolean;
}

async function copyTracks(
  input: FileHandle,
  { channels, dataOffset }: WavInfo,
  frames: number,
  tracks: readonly Track[],
  signal: AbortSignal,
): Promise<void> {
  const frameBytes = channels * BYTES_PER_SAMPLE;
  const header = wavHeader(frames * BYTES_PER_SAMPLE, 1);
  for (const { output } of tracks) await writeExact(output, header, 0);
  const blockFrames = Math.min(frames, READ_BLOCK_FRAMES);
  const block = Buffer.alloc(blockFrames * frameBytes);
  const side = Buffer.alloc(blockFrames * BYTES_PER_SAMPLE);
  for (let done = 0; done < frames; done += blockFrames) {
    signal.throwIfAborted();
    const count = Math.min(frames - done, blockFrames);
    const wanted = count * frameBytes;
    const bytes = await readInto(input, block, wanted, dataOffset + done * frameBytes);
    if (bytes < wanted) unreadable();
    for (const track of tracks) {
      const sampleAt = channels === 2 && track.channel === 'them' ? BYTES_PER_SAMPLE : 0;
      // A file with one side has that of the others.
      const isAbsent = channels === 1 && track.channel === 'me';
      for (let frame = 0; frame < count; frame++) {
        const sample = isAbsent ? 0 : block.readInt16LE(frame * frameBytes + sampleAt);
        if (Math.abs(sample) > SILENT_LEVEL) track.isLoud = true;
        side.writeInt16LE(sample, frame * BYTES_PER_SAMPLE);
      }
      const samples = side.subarray(0, count * BYTES_PER_SAMPLE);
      await writeExact(track.output, samples, WAV_HEADER_BYTES + done * BYTES_PER_SAMPLE);
    }
  }
}

async function infoOf(input: FileHandle): Promise<WavInfo | null> {
  const { size } = await input.stat();
  const head = new Uint8Array(Math.min(HEAD_BYTES, size));
  await readInto(input, head, head.length, 0);
  return parseWavHeader(head, size);
}

function unreadable(): never {
  throw new Error('audio-unreadable' satisfies TranscriptionError);
}
