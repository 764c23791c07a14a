/** The cleaned microphone of a call, in a file beside it for as long as it is transcribed. */
import { closeSync, openSync, rmSync, writeSync } from 'node:fs';
import type { TranscriptionError } from '../../../../../domain/calls/transcription-errors.ts';
import { readIntoSync } from '../../audio/call-audio.ts';
import { BYTES_PER_SAMPLE } from '../../audio/call-wav.ts';

export class CleanedTrack {
  readonly #path: string;
  readonly #frames: number;
  readonly #fd: number;
  #written = 0;

  constructor(path: string, frames: number) {
    this.#path = path;
    this.#frames = frames;
    this.#fd = openSync(path, 'w+', 0o600);
  }

  /** What is more than the call has frames is dropped. */
  append(samples: Int16Array): void {
    const kept = samples.subarray(0, this.#frames - this.#written);
    const bytes = new Uint8Array(kept.buffer, kept.byteOffset, kept.byteLength);
    for (let done = 0; done < bytes.length; ) {
      const position = this.#written * BYTES_PER_SAMPLE + done;
      const count = writeSync(this.#fd, bytes, done, bytes.length - done, position);
      if (count === 0) throw new Error('recording-failed' satisfies TranscriptionError);
      done += count;
    }
    this.#written += kept.length;
  }

  read(from: number, to: number): Int16Array {
    const first = Math.min(Math.max(Math.floor(from), 0), this.#frames);
    const last = Math.min(Math.ceil(to), this.#frames);
    const samples = new Int16Array(Math.max(0, last - first));
    const bytes = new Uint8Array(samples.buffer);
    const read = readIntoSync(this.#fd, bytes, bytes.length, first * BYTES_PER_SAMPLE);
    if (read < bytes.length) throw new Error('audio-unreadable' satisfies TranscriptionError);
    return samples;
  }

  dispose(): void {
    try {
      closeSync(this.#fd);
    } finally {
      rmSync(this.#path, { force: true });
    }
  }
}
