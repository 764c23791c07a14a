/** Transcribes the calls that wait, one at a time and the oldest first. */
import type { CallRecord, TranscriptionEngine } from '../../../../domain/calls/call-record.ts';
import { fallbackTitle } from '../../../../domain/calls/call-titles.ts';
import type { TranscriptResult, TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type { TranscriptionOffer } from '../../../../domain/calls/transcription-state.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { HeldAudio } from '../library/call-audio-store.ts';
import type {
  CallQueue,
  LocalSpeech,
  QueueOptions,
  SpeechModels,
} from '../service/service-parts.ts';
import { transcriptionErrorCodeOf } from './transcription-error-code.ts';

/** What the engine's work counts for; the rest is the title. */
const ENGINE_SHARE = 0.95;
const TITLE_PROGRESS = 0.97;
const ROUTER_PROGRESS = 0.1;

export interface TranscriptionQueueOptions extends QueueOptions {
  /** The speech-to-text of the router. */
  readonly serverOffer: () => TranscriptionOffer | null;
  readonly serverTranscribe: (
    file: string,
    offer: TranscriptionOffer,
    signal: AbortSignal,
  ) => Promise<TranscriptResult>;
  readonly models: Pick<SpeechModels, 'usable' | 'root' | 'distrust'>;
  readonly speech: LocalSpeech;
  /** How many threads recognise speech. */
  readonly threads: number;
  /** Null where no model gives one. */
  readonly title: (
    segments: readonly TranscriptSegment[],
    language: string | null,
  ) => Promise<string | null>;
  /** Keeps the computer awake until the given function is called. */
  readonly keepAwake: () => () => void;
}

interface Work {
  readonly id: string;
  readonly abort: AbortController;
}

export class TranscriptionQueue implements CallQueue {
  readonly #options: TranscriptionQueueOptions;
  /** Their records can't be changed: they would come again for ever. */
  readonly #fixed = new Set<string>();
  #work: Work | undefined;
  #isPumping = false;

  constructor(options: TranscriptionQueueOptions) {
    this.#options = options;
  }

  ready(): TranscriptionEngine | null {
    const { store, serverOffer, models } = this.#options;
    if (store.state.engine === 'server') return serverOffer() ? 'server' : null;
    return models.usable() ? 'local' : null;
  }

  current(): string | null {
    return this.#work?.id ?? null;
  }

  cancel(callId: string): void {
    if (this.#work?.id === callId) this.abort();
    this.#options.speech.forget?.(callId);
  }

  again(callId: string): void {
    this.#options.speech.again?.(callId);
  }

  abort(): void {
    this.#work?.abort.abort();
  }

  async pump(): Promise<void> {
    if (this.#isPumping) return;
    this.#isPumping = true;
    try {
      while (!this.#options.closing()) {
        const engine = this.ready();
        const call = this.#next();
        if (!engine || !call) return;
        await this.#transcribe(call.id, engine);
      }
    } finally {
      this.#isPumping = false;
    }
  }

  #next(): CallRecord | undefined {
    const { store } = this.#options;
    const waiting = store
      .all()
      .filter(
        ({ id, status }) => status === 'queued' && !store.isRemoving(id) && !this.#fixed.has(id),
      );
    return waiting.sort((a, b) => a.startedAt - b.startedAt)[0];
  }

  async #transcribe(id: string, engine: TranscriptionEngine): Promise<void> {
    const { store, archive, models, closing, log, keepAwake } = this.#options;
    const release = keepAwake();
    const work: Work = { id, abort: new AbortController() };
    const { signal } = work.abort;
    this.#work = work;
    let audio: HeldAudio | undefined;
    try {
      const begun = { stage: 'prepare', progress: 0, error: null, engine } as const;
      store.update(id, { status: 'transcribing', ...begun });
      if (store.get(id)?.status !== 'transcribing') {
        this.#fixed.add(id);
        return;
      }
      audio = await archive.files.wav(id);
      signal.throwIfAborted();
      const result = await this.#hear(id, engine, audio.file, signal);
      await this.#finish(id, result, signal);
    } catch (error) {
      if (closing() || signal.aborted) return;
      log(`transcription: call ${id} failed: ${messageOf(error)}`);
      const failure = transcriptionErrorCodeOf(error);
      store.update(id, { status: 'failed', stage: null, progress: null, error: failure });
      // The calls after it wait until they are whole again.
      if (failure === 'models-missing') models.distrust();
    } finally {
      await audio?.release().catch(error => log(`transcription: call ${id}: ${messageOf(error)}`));
      this.#work = undefined;
      release();
    }
    // The queue goes on meanwhile.
    archive.compress(id);
  }

  async #hear(
    id: string,
    engine: TranscriptionEngine,
    file: string,
    signal: AbortSignal,
  ): Promise<TranscriptResult> {
    const { serverOffer, serverTranscribe, models, speech, threads } = this.#options;
    if (engine === 'server') {
      const offer = serverOffer();
      if (!offer) throw new Error('server-unavailable' satisfies TranscriptionError);
      this.#show(id, 'recognize', ROUTER_PROGRESS);
      return serverTranscribe(file, offer, signal);
    }
    return speech.transcribe(
      { id, file, models: models.root(), threads },
      (stage, fraction) => this.#show(id, stage, ENGINE_SHARE * Math.min(1, fraction)),
      signal,
    );
  }

  /** Nothing of this outlives the application. */
  #show(id: string, stage: NonNullable<CallRecord['stage']>, progress: number): void {
    const { store } = this.#options;
    if (store.get(id)?.status === 'transcribing') store.update(id, { stage, progress }, false);
  }

  async #finish(id: string, result: TranscriptResult, signal: AbortSignal): Promise<void> {
    const { store, summaries } = this.#options;
    signal.throwIfAborted();
    this.#show(id, 'title', TITLE_PROGRESS);
    const before = store.known(id);
    const found = before.titleEdited ? null : await this.#titleOf(before, result);
    signal.throwIfAborted();
    // The user may have named it meanwhile.
    const { titleEdited, title, durationSec } = store.known(id);
    const { segments, speakers, language } = result;
    const isShort = !summaries.shouldDigest(segments);
    store.update(id, {
      status: 'ready',
      stage: null,
      progress: null,
      error: null,
      title: titleEdited ? title : found,
      segments,
      speakers,
      speakerCount: new Set(segments.map(({ speaker }) => speaker)).size,
      language,
      durationSec: Math.round(result.durationSec) || durationSec,
      ...(isShort && { digest: { status: 'skipped' } }),
    });
    if (!isShort) summaries.afterTranscription(before);
  }

  async #titleOf(call: CallRecord, { segments, language }: TranscriptResult) {
    const { title, log } = this.#options;
    const given = await title(segments, language).catch(error => {
      log(`transcription: title: ${messageOf(error)}`);
      return null;
    });
    if (given !== null) return given;
    const ofFile = call.source?.kind === 'import' ? call.title : null;
    return ofFile || fallbackTitle(call.appName, segments);
  }
}
