/** Both sides of a call, read at any place. It blocks, and so belongs into the worker. */
import { closeSync, fstatSync, openSync, readSync } from 'node:fs';
import type { AudioChannel } from '../../../../domain/calls/recording.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import {
  BYTES_PER_SAMPLE,
  callFile,
  HEAD_BYTES,
  parseWavHeader,
  READ_BLOCK_FRAMES,
  SAMPLE_RATE,
  type WavInfo,
} from './call-wav.ts';

const FULL_SCALE = 32_768;

/** Frames are counted from the start; what lies outside of the call is left out. */
export interface CallAudio {
  /** Samples of each side. */
  readonly frames: number;
  pcm(channel: AudioChannel, from: number, to: number): Int16Array;
  /** The same between -1 and 1. */
  samples(channel: AudioChannel, from: number, to: number): Float32Array;
}

export class WavReader implements CallAudio {
  readonly frames: number;
  readonly #info: WavInfo;
  #fd: number | null;

  private constructor(fd: number, info: WavInfo) {
    this.#fd = fd;
    this.#info = info;
    this.frames = info.dataBytes / (info.channels * BYTES_PER_SAMPLE);
  }

  static open(file: string): WavReader {
    const fd = openCall(file);
    try {
      return new WavReader(fd, callFile(infoOf(fd) ?? unreadable()));
    } catch (error) {
      closeSync(fd);
      throw error;
    }
  }

  get seconds(): number {
    return this.frames / SAMPLE_RATE;
  }

  pcm(channel: AudioChannel, from: number, to: number): Int16Array {
    const fd = this.#fd ?? unreadable();
    const first = Math.min(Math.max(Math.floor(from), 0), this.frames);
    const last = Math.min(Math.ceil(to), this.frames);
    const samples = new Int16Array(Math.max(0, last - first));
    const { channels, dataOffset } = this.#info;
    // A file with one side has that of the others.
    if (channels === 1 && channel === 'me') return samples;
    const frameBytes = channels * BYTES_PER_SAMPLE;
    const side = channels === 2 && channel === 'them' ? 1 : 0;
    const block = new Int16Array(Math.min(samples.length, READ_BLOCK_FRAMES) * channels);
    const bytesOfBlock = new Uint8Array(block.buffer);
    for (let done = 0; done < samples.length; ) {
      const wanted = Math.min(samples.length - done, READ_BLOCK_FRAMES);
      const position = dataOffset + (first + done) * frameBytes;
      const bytes = readIntoSync(fd, bytesOfBlock, wanted * frameBytes, position);
      const frames = Math.floor(bytes / frameBytes);
      for (let frame = 0; frame < frames; frame++) {
        samples[done + frame] = block[frame * channels + side] ?? 0;
      }
      if (frames < wanted) break;
      done += frames;
    }
    return samples;
  }

  samples(channel: AudioChannel, from: number, to: number): Float32Array {
    return toFloats(this.pcm(channel, from, to));
  }

  close(): void {
    if (this.#fd !== null) closeSync(this.#fd);
    this.#fd = null;
  }
}

export function toFloats(pcm: Int16Array): Float32Array {
  const samples = new Float32Array(pcm.length);
  // A loop: `Float32Array.from` takes ten times as long, and a call has a hundred million samples.
  for (let at = 0; at < samples.length; at++) samples[at] = (pcm[at] ?? 0) / FULL_SCALE;
  return samples;
}

/** What is louder than 16 bits can tell is as loud as they can. */
export function toPcm(samples: Float32Array): Int16Array {
  const pcm = new Int16Array(samples.length);
  for (let at = 0; at < pcm.length; at++) {
    const value = Math.round((samples[at] ?? 0) * FULL_SCALE);
    pcm[at] = Math.min(FULL_SCALE - 1, Math.max(-FULL_SCALE, value));
  }
  return pcm;
}

/** Null for a file without 16-bit sound. */
export function readWavInfo(file: string): WavInfo | null {
  const fd = openSync(file, 'r');
  try {
    return infoOf(fd);
  } finally {
    closeSync(fd);
  }
}

/** A single read may give less than it was asked for. Answers how much there was. */
export function readIntoSync(
  fd: number,
  buffer: Uint8Array,
  length: number,
  position: number,
): number {
  let done = 0;
  while (done < length) {
    const bytes = readSync(fd, buffer, done, length - done, position + done);
    if (bytes === 0) break;
    done += bytes;
  }
  return done;
}

function infoOf(fd: number): WavInfo | null {
  const { size } = fstatSync(fd);
  const head = new Uint8Array(Math.min(HEAD_BYTES, size));
  readIntoSync(fd, head, head.length, 0);
  return parseWavHeader(head, size);
}

function openCall(file: string): number {
  try {
    return openSync(file, 'r');
  } catch (cause) {
    throw new Error('audio-unreadable' satisfies TranscriptionError, { cause });
  }
}

function unreadable(): never {
  throw new Error('audio-unreadable' satisfies TranscriptionError);
}
