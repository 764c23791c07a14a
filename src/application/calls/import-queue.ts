/** Makes calls of audio and video files: each is decoded in the page, and sent while it is. */
import { importProblem } from '../../domain/calls/call-imports.ts';
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import { SAMPLE_RATE, TRANSCRIPTION_CHUNK_MAX } from '../../domain/calls/calls.ts';
import type { TranscriptionError } from '../../domain/calls/transcription-errors.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { CallFailures } from './call-failures.ts';
import type { CallImportProgress } from './calls-state.ts';
import type { DecodedMedia, MediaDecoder } from './media/media-decoder.ts';

const SAMPLE_BYTES = 2;
const CHUNK_SECONDS = 30;
const IMPORT_CHUNK_BYTES =
  SAMPLE_BYTES *
  Math.min(CHUNK_SECONDS * SAMPLE_RATE, Math.floor(TRANSCRIPTION_CHUNK_MAX / SAMPLE_BYTES));

interface ImportDeps extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts'> {
  readonly mediaDecoder: MediaDecoder;
  readonly failures: CallFailures;
}

type ShowProgress = (phase: CallImportProgress['phase'], progress: number) => void;

export class ImportQueue {
  readonly #core: ImportDeps;
  #running: AbortController | undefined;

  constructor(core: ImportDeps) {
    this.#core = core;
  }

  /** A file that can't become a call doesn't keep the others from it. */
  async importFiles(files: readonly File[]): Promise<readonly CallSummary[]> {
    const { store, toasts, failures } = this.#core;
    if (this.#running) {
      toasts.toastKey('transcription.error.import-busy', 'error');
      return [];
    }
    const running = new AbortController();
    this.#running = running;
    const { signal } = running;
    const made: CallSummary[] = [];
    let failure: unknown;
    for (const [at, file] of files.entries()) {
      if (signal.aborted) break;
      const show: ShowProgress = (phase, progress) => {
        const { name } = file;
        const callImport = { name, phase, progress, index: at + 1, count: files.length };
        store.patch({ callImport });
      };
      const ended = new AbortController();
      try {
        const call = await this.#importOne(file, AbortSignal.any([signal, ended.signal]), show);
        if (call) made.push(call);
      } catch (error) {
        if (!signal.aborted) failure = error;
      } finally {
        ended.abort();
      }
    }
    this.#running = undefined;
    store.patch({ callImport: null });
    if (failure !== undefined) failures.report(failure);
    else if (made.length > 0) {
      toasts.toastKey('transcription.import.done', 'info', { count: made.length });
    }
    return made;
  }

  /** Files that are calls by now stay so. */
  cancel(): void {
    this.#running?.abort();
  }

  async #importOne(
    file: File,
    signal: AbortSignal,
    show: ShowProgress,
  ): Promise<CallSummary | null> {
    const { mediaDecoder, ports } = this.#core;
    show('reading', 0);
    refuse(importProblem(file, null));
    const media = await mediaDecoder.decode(file, IMPORT_CHUNK_BYTES, signal);
    const { name, type, size } = file;
    const { durationSec } = media;
    refuse(importProblem(file, durationSec));
    if (signal.aborted) return null;
    const id = await ports.transcription.importStart({ name, type, size, durationSec });
    try {
      await this.#send(id, media, signal, progress => show('sending', progress));
      if (!signal.aborted) return await ports.transcription.importFinish(id);
    } catch (error) {
      this.#giveUp(id);
      throw error;
    }
    this.#giveUp(id);
    return null;
  }

  async #send(
    id: string,
    { durationSec, chunks }: DecodedMedia,
    signal: AbortSignal,
    sent: (progress: number) => void,
  ): Promise<void> {
    const total = Math.max(1, durationSec * SAMPLE_RATE * SAMPLE_BYTES);
    let bytes = 0;
    for await (const chunk of chunks) {
      if (signal.aborted) return;
      await this.#core.ports.transcription.importAppend(id, chunk);
      if (signal.aborted) return;
      bytes += chunk.length;
      sent(Math.min(1, bytes / total));
    }
  }

  /** The main process may have dropped it by itself. */
  #giveUp(id: string): void {
    this.#core.ports.transcription.importCancel(id).catch(() => {});
  }
}

function refuse(problem: TranscriptionError | null): void {
  if (problem) throw new VerdalError(problem);
}
