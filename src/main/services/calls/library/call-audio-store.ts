/** The audio files in the folder of a call: as recorded, compressed, or unpacked for one use. */
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { isThere } from '../../../../shared/node/file-kinds.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { AUDIO_FILE, DECODED_FILE, OPUS_FILE, TRACKS_PREFIX } from '../store/call-folders.ts';

const PATIENT = { recursive: true, force: true, maxRetries: 3, retryDelay: 100 } as const;
const MEGABYTE = 1e6;

interface CodecJob {
  readonly id: string;
  readonly file: string;
  readonly out: string;
}

/** Puts a file in its place only when it is whole. */
export interface CallCodec {
  /** Gives the bytes written. */
  encode(job: CodecJob): Promise<number>;
  /** Gives the seconds of audio. */
  decode(job: CodecJob): Promise<number>;
}

export interface CallAudioStoreOptions {
  /** The folder of a call. */
  readonly dir: (callId: string) => string;
  readonly codec: CallCodec | null;
  readonly log: (line: string) => void;
}

/** A file for one piece of work, which releases it afterwards. */
export interface HeldAudio {
  readonly file: string;
  release(): Promise<void>;
}

export class CallAudioStore {
  readonly #options: CallAudioStoreOptions;

  constructor(options: CallAudioStoreOptions) {
    this.#options = options;
  }

  /** The name of the file that a player gets. */
  async playable(callId: string): Promise<string | null> {
    const folder = this.#options.dir(callId);
    for (const name of [OPUS_FILE, AUDIO_FILE]) if (await isThere(join(folder, name))) return name;
    return null;
  }

  /** The recording as transcriptions read it. */
  async wav(callId: string): Promise<HeldAudio> {
    const { dir, codec } = this.#options;
    const folder = dir(callId);
    const recorded = join(folder, AUDIO_FILE);
    if (await isThere(recorded)) return { file: recorded, release: async () => {} };
    const compressed = join(folder, OPUS_FILE);
    if (!codec || !(await isThere(compressed))) {
      throw new Error('audio-expired' satisfies TranscriptionError);
    }
    const file = join(folder, DECODED_FILE);
    await codec.decode({ id: `decode-${callId}`, file: compressed, out: file });
    return { file, release: () => rm(file, { force: true }) };
  }

  /** Whether the call has compressed audio only. `inUse`: the recording is still needed. */
  async compress(callId: string, inUse: () => boolean): Promise<boolean> {
    const { dir, log } = this.#options;
    const folder = dir(callId);
    const recorded = join(folder, AUDIO_FILE);
    const compressed = join(folder, OPUS_FILE);
    if (!(await isThere(recorded))) return isThere(compressed);
    if (!(await isThere(compressed)) && !(await this.#encode(callId, recorded, compressed))) {
      return false;
    }
    if (!(await isThere(folder)) || inUse()) return false;
    try {
      await rm(recorded);
      return true;
    } catch (error) {
      log(`transcription: delete the compressed WAV of call ${callId}: ${messageOf(error)}`);
      return false;
    }
  }

  /** Deletes all sound of the call. */
  async expire(callId: string): Promise<void> {
    const folder = this.#options.dir(callId);
    const names = await readdir(folder);
    for (const name of names) {
      const isAudio = [AUDIO_FILE, OPUS_FILE, DECODED_FILE].includes(name);
      if (isAudio || name.startsWith(TRACKS_PREFIX)) await rm(join(folder, name), PATIENT);
    }
  }

  async #encode(callId: string, file: string, out: string): Promise<boolean> {
    const { codec, log } = this.#options;
    if (!codec) return false;
    try {
      const { size } = await stat(file);
      const bytes = await codec.encode({ id: `encode-${callId}`, file, out });
      const before = Math.round(size / MEGABYTE);
      const after = (bytes / MEGABYTE).toFixed(1);
      log(`transcription: call ${callId} compressed: ${before} MB → ${after} MB`);
      return true;
    } catch (error) {
      log(`transcription: compress call ${callId}: ${messageOf(error)}`);
      return false;
    }
  }
}
