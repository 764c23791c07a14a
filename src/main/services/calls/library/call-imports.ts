/**
 * Files that become calls. The window decodes them and hands their sound over in chunks, one file at a
 * time; only the caller that began can go on.
 */
import { randomUUID } from 'node:crypto';
import { type FileHandle, mkdir, open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import {
  IMPORT_APP_NAMES,
  IMPORT_MIN_SECONDS,
  type ImportFileInfo,
  importProblem,
  importTitle,
  withoutFolder,
} from '../../../../domain/calls/call-imports.ts';
import type { CallSummary } from '../../../../domain/calls/call-summary.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import {
  BYTES_PER_SAMPLE,
  FRAME_BYTES,
  SAMPLE_RATE,
  WAV_HEADER_BYTES,
  wavHeader,
  writeExact,
} from '../audio/call-wav.ts';

/** What a file may be longer than it said. */
const SLACK_SECONDS = 5;
/** An import without a chunk for so long gives way to another. */
const IDLE_MS = 60_000;

/** A finished file of sound, on the disk of the calls. */
export interface ImportedRecording {
  readonly wav: string;
  readonly title: string;
  readonly appName: string;
  readonly durationSec: number;
  readonly fileName: string;
}

export interface CallImportsOptions {
  /** The folder of all calls. */
  readonly dir: string;
  /** Takes the file away and makes a call of it. */
  readonly adopt: (recording: ImportedRecording) => Promise<CallSummary>;
  readonly language: () => keyof typeof IMPORT_APP_NAMES;
  readonly log: (line: string) => void;
  readonly now?: () => number;
}

interface ActiveImport {
  readonly id: string;
  readonly caller: string;
  readonly file: string;
  readonly handle: FileHandle;
  readonly fileName: string;
  readonly maxSamples: number;
  samples: number;
  lastAt: number;
}

export class CallImports {
  readonly #options: CallImportsOptions;
  readonly #folder: string;
  readonly #now: () => number;
  readonly #turns = new SerialQueue<'import'>();
  #active: ActiveImport | undefined;
  #isCleared = false;
  #isDisposed = false;

  constructor(options: CallImportsOptions) {
    this.#options = options;
    this.#folder = join(options.dir, 'imports');
    this.#now = options.now ?? Date.now;
    this.#inBackground(() => this.#clearInterrupted());
  }

  /** Gives the import's id. */
  async start(file: ImportFileInfo, caller: string): Promise<string> {
    const problem = importProblem(file, file.durationSec);
    if (problem) fail(problem);
    return this.#inTurn(async () => {
      if (this.#isDisposed) fail('import-unknown');
      if (this.#active) {
        if (this.#now() - this.#active.lastAt < IDLE_MS) fail('import-busy');
        this.#options.log('transcription: an abandoned import is dropped');
        await this.#drop(this.#active);
      }
      await this.#clearInterrupted();
      this.#active = await this.#open(file, caller);
      return this.#active.id;
    });
  }

  /** Takes 16-bit mono sound. */
  append(id: string, pcm: Uint8Array, caller: string): Promise<void> {
    return this.#inTurn(async () => {
      const active = this.#owned(id, caller);
      const samples = Math.floor(pcm.length / BYTES_PER_SAMPLE);
      try {
        if (active.samples + samples > active.maxSamples) fail('import-too-long');
        const position = WAV_HEADER_BYTES + FRAME_BYTES * active.samples;
        await writeExact(active.handle, asOtherSide(pcm, samples), position);
      } catch (error) {
        await this.#drop(active);
        throw error;
      }
      active.samples += samples;
      active.lastAt = this.#now();
    });
  }

  finish(id: string, caller: string): Promise<CallSummary> {
    return this.#inTurn(async () => {
      const active = this.#owned(id, caller);
      this.#active = undefined;
      const { file, fileName, samples } = active;
      const durationSec = samples / SAMPLE_RATE;
      try {
        await complete(active);
        if (durationSec < IMPORT_MIN_SECONDS) fail('import-empty');
        const call = await this.#options.adopt({
          wav: file,
          fileName,
          title: importTitle(fileName),
          appName: IMPORT_APP_NAMES[this.#options.language()],
          durationSec,
        });
        const seconds = Math.round(durationSec);
        this.#options.log(`transcription: imported ${seconds} s as call ${call.id}`);
        return call;
      } catch (error) {
        await rm(file, { force: true });
        throw error;
      }
    });
  }

  /** Somebody else's import goes on. */
  cancel(id: string, caller: string): Promise<void> {
    return this.#inTurn(async () => {
      const active = this.#active;
      if (active?.id === id && active.caller === caller) await this.#drop(active);
    });
  }

  callerGone(caller: string): void {
    this.#inBackground(async () => {
      if (this.#active?.caller !== caller) return;
      this.#options.log('transcription: the importing tab is gone; its import is dropped');
      await this.#drop(this.#active);
    });
  }

  async dispose(): Promise<void> {
    this.#isDisposed = true;
    await this.#inBackground(async () => {
      if (this.#active) await this.#drop(this.#active);
    });
  }

  async #open({ name, durationSec }: ImportFileInfo, caller: string): Promise<ActiveImport> {
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    const id = randomUUID();
    const file = join(this.#folder, `${id}.wav`);
    const handle = await open(file, 'w', 0o600);
    try {
      await writeExact(handle, wavHeader(0), 0);
    } catch (error) {
      await handle.close();
      await rm(file, { force: true });
      throw error;
    }
    return {
      id,
      caller,
      file,
      handle,
      fileName: withoutFolder(name),
      maxSamples: Math.ceil((durationSec + SLACK_SECONDS) * SAMPLE_RATE),
      samples: 0,
      lastAt: this.#now(),
    };
  }

  #owned(id: string, caller: string): ActiveImport {
    const active = this.#active;
    const isOwned = !this.#isDisposed && active?.id === id && active.caller === caller;
    return isOwned ? active : fail('import-unknown');
  }

  async #drop(active: ActiveImport): Promise<void> {
    if (this.#active === active) this.#active = undefined;
    await active.handle.close().catch(() => {});
    await rm(active.file, { force: true });
  }

  /** What a run that was cut short has left. */
  async #clearInterrupted(): Promise<void> {
    if (this.#isCleared) return;
    await rm(this.#folder, { recursive: true, force: true });
    this.#isCleared = true;
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.#turns.run('import', work);
  }

  #inBackground(work: () => Promise<void>): Promise<void> {
    return this.#inTurn(work).catch(error =>
      this.#options.log(`transcription: clean import: ${messageOf(error)}`),
    );
  }
}

/** The file's sound is what others say; the user is silent. */
function asOtherSide(pcm: Uint8Array, samples: number): Uint8Array {
  const frames = Buffer.alloc(samples * FRAME_BYTES);
  for (let sample = 0; sample < samples; sample += 1) {
    frames[sample * FRAME_BYTES + 2] = pcm[sample * BYTES_PER_SAMPLE] ?? 0;
    frames[sample * FRAME_BYTES + 3] = pcm[sample * BYTES_PER_SAMPLE + 1] ?? 0;
  }
  return frames;
}

async function complete({ handle, samples }: ActiveImport): Promise<void> {
  try {
    await writeExact(handle, wavHeader(samples * FRAME_BYTES), 0);
    await handle.sync();
  } finally {
    await handle.close();
  }
}

function fail(reason: TranscriptionError): never {
  throw new Error(reason);
}
