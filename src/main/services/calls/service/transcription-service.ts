/**
 * All that the application does about calls: it records, transcribes, sums up and keeps them, and tells
 * the windows. The work itself is that of its parts.
 */
import { randomUUID } from 'node:crypto';
import { renameSync } from 'node:fs';
import {
  type DigestChoice,
  digestChoiceOf,
  shownDigest,
} from '../../../../domain/calls/call-digest.ts';
import {
  type CallRecord,
  IMPORT_APP_ID,
  newCallRecord,
  type TranscriptionEngine,
} from '../../../../domain/calls/call-record.ts';
import { type CallSummary, summaryOf } from '../../../../domain/calls/call-summary.ts';
import { editSegment } from '../../../../domain/calls/edit-segment.ts';
import type { HardwareVerdict } from '../../../../domain/calls/local-engine.ts';
import type {
  AudioChannel,
  CapturePermission,
  CapturePermissions,
  RecordingOrigin,
  RecordingRequest,
  RecordingState,
} from '../../../../domain/calls/recording.ts';
import { renameSpeaker } from '../../../../domain/calls/speakers.ts';
import type { TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import type {
  RetentionDays,
  TranscriptionEvent,
  TranscriptionOffer,
  TranscriptionSnapshot,
} from '../../../../domain/calls/transcription-state.ts';
import { onOneLine } from '../../../../shared/plain-text.ts';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { ImportedRecording } from '../library/call-imports.ts';
import { RecordingArchive } from '../library/recording-archive.ts';
import { CallStore } from '../store/call-store.ts';
import { CapturePermits } from './capture-permits.ts';
import { ModelsNews } from './models-news.ts';
import type {
  CallQueue,
  CallRecording,
  CallSummaries,
  CaptureAccess,
  HardwareJudge,
  PartOptions,
  QueueOptions,
  RecordingOptions,
  SpeechModels,
  SpeechWorker,
} from './service-parts.ts';

export interface TranscriptionServiceOptions {
  /** The folder of all calls. */
  readonly dir: string;
  readonly capture: CaptureAccess;
  /** Opens the system's own settings of a permission. Absent where it has none. */
  readonly openSystemSettings?: (permission: CapturePermission) => unknown;
  readonly models: SpeechModels;
  readonly worker: SpeechWorker;
  /** How many threads recognise speech. */
  readonly threads: number;
  /** Looks at this computer. May fail; then it is asked again. */
  readonly hardware: () => Promise<HardwareJudge>;
  /** Phrases can be shown while a call is recorded. */
  readonly hasLiveDrafts: boolean;
  /** The speech-to-text of the router. */
  readonly serverOffer: () => TranscriptionOffer | null;
  /** Without a user nothing is recorded by itself. */
  readonly isSignedIn: () => boolean;
  readonly recording: (options: RecordingOptions) => CallRecording;
  readonly queue: (options: QueueOptions) => CallQueue;
  readonly summaries: (options: PartOptions) => CallSummaries;
  /** Gives the address at which a window plays a file of a call's folder. */
  readonly serve: (folder: string, name: string) => string;
  readonly unserve: (folder: string) => void;
  readonly emit: (event: TranscriptionEvent) => void;
  readonly log: (line: string) => void;
  readonly now?: () => number;
}

export class TranscriptionService {
  readonly #options: TranscriptionServiceOptions;
  readonly #store: CallStore;
  readonly #now: () => number;
  readonly #summaries: CallSummaries;
  readonly #archive: RecordingArchive;
  readonly #queue: CallQueue;
  readonly #recording: CallRecording;
  readonly #permits: CapturePermits;
  readonly #modelsNews: ModelsNews;
  readonly #probe: () => Promise<HardwareJudge>;
  readonly #disposeOnce = singleFlight(() => this.#dispose());
  #judge: HardwareJudge | undefined;
  #isDisposed = false;

  static async open(options: TranscriptionServiceOptions): Promise<TranscriptionService> {
    const { dir, emit, log, now = Date.now } = options;
    const store = await CallStore.open({ dir, emit, log, now });
    return new TranscriptionService(options, store, now);
  }

  private constructor(options: TranscriptionServiceOptions, store: CallStore, now: () => number) {
    const { log, worker, unserve, emit } = options;
    this.#options = options;
    this.#store = store;
    this.#now = now;
    const closing = () => this.#isDisposed;
    const part: PartOptions = { store, log, now, closing };
    this.#summaries = options.summaries(part);
    this.#archive = new RecordingArchive({
      ...part,
      unserve,
      codec: worker,
      inUse: id => this.#queue.current() === id,
    });
    this.#queue = options.queue({ ...part, archive: this.#archive, summaries: this.#summaries });
    this.#recording = options.recording({
      ...part,
      emit,
      liveMode: source => this.#liveMode(source),
      modelsRoot: () => options.models.root(),
      detecting: () => this.#detecting(),
      changed: () => this.#emitState(),
      ended: () => this.#goOn(),
    });
    this.#permits = new CapturePermits(options.capture);
    this.#modelsNews = new ModelsNews(options.models.state(), now);
    this.#probe = singleFlight(async () => {
      this.#judge = await options.hardware();
      return this.#judge;
    });
    // The first recording then knows whether it can show phrases.
    if (options.hasLiveDrafts) this.#hardware();
  }

  /** Begins to look out for calls, and takes up what the last run has left. */
  start(): void {
    const { models } = this.#options;
    this.#recording.start();
    if (models.needsCheck()) this.installModels();
    this.#pump();
    for (const { id, status, digest } of this.#store.all()) {
      if (status !== 'ready' || digest?.status !== 'generating') continue;
      this.#summaries.run(id, digest.previous, digestChoiceOf(digest));
    }
    this.#archive.start();
  }

  /** Every call waits for the one end. */
  dispose(): Promise<void> {
    return this.#disposeOnce();
  }

  async state(): Promise<TranscriptionSnapshot> {
    await Promise.all([this.#permits.refresh(), this.#hardware()]);
    this.#preselectEngine();
    return this.#snapshot();
  }

  setEngine(engine: TranscriptionEngine): void {
    this.#store.save({ engine });
    this.#goOn();
  }

  completeSetup(): void {
    this.#store.save({ setupDone: true });
    this.#goOn();
  }

  /** The download goes on by itself. */
  installModels(): void {
    this.#assertLocalEngine();
    this.#options.models
      .install()
      .catch(error => this.#options.log(`transcription models: ${messageOf(error)}`))
      .then(() => this.#goOn());
  }

  pauseModels(): void {
    this.#options.models.pause();
  }

  async measureHardware(): Promise<HardwareVerdict | null> {
    const { models, worker, threads } = this.#options;
    this.#assertLocalEngine();
    // Another computer's speed is no matter of ours.
    if (models.state().status === 'provided') return this.#hardware();
    if (!models.usable()) refuse('models-missing');
    const id = `measure-${randomUUID()}`;
    const rtf = await worker.measure({ id, models: models.root(), threads });
    this.#store.save({ rtf: Math.round(rtf * 1000) / 1000 });
    const verdict = await this.#hardware();
    this.#emitState();
    return verdict;
  }

  async requestPermission(permission: CapturePermission): Promise<CapturePermissions> {
    const { openSystemSettings } = this.#options;
    // The system asks only once; after that its settings are the one way.
    if (openSystemSettings && this.#permits.current[permission] === 'denied') {
      await openSystemSettings(permission);
      return this.#permits.current;
    }
    await this.#permits.request(permission);
    this.#emitState();
    return this.#permits.current;
  }

  async startRecording(
    source: RecordingOrigin,
    kind: RecordingRequest,
    caller: string,
  ): Promise<RecordingState> {
    // It would wait for its transcript for ever.
    if (this.#store.state.engine === 'local') this.#assertLocalEngine();
    return this.#recording.startRecording(source, caller, kind);
  }

  includeSystemAudio(): Promise<RecordingState> {
    return this.#recording.includeSystemAudio();
  }

  appendAudio(id: string, channel: AudioChannel, pcm: Uint8Array, caller: string): Promise<void> {
    return this.#recording.appendAudio(id, channel, pcm, caller);
  }

  stopRecording(discard: boolean): Promise<void> {
    return this.#recording.stop(discard);
  }

  callerGone(caller: string): void {
    this.#recording.callerGone(caller);
  }

  /** Nobody is recorded any more; what was heard so far stays. */
  signedOut(): Promise<void> {
    return this.#recording.stop(false);
  }

  /** Ends when the recordings that are too old now are gone. */
  async setRetention(retentionDays: RetentionDays): Promise<void> {
    this.#store.save({ retentionDays });
    this.#emitState();
    await this.#archive.sweep();
  }

  call(id: string): CallRecord {
    return this.#store.known(id);
  }

  records(): readonly CallRecord[] {
    return this.#store.all();
  }

  recordOf(id: string): CallRecord | null {
    return this.#store.get(id) ?? null;
  }

  rename(id: string, text: string): void {
    const title = onOneLine(text);
    this.#store.edit(id, { title: title || null, titleEdited: title !== '' });
  }

  updateSegment(id: string, segmentId: string, text: string): TranscriptSegment {
    const { segments } = this.#store.known(id);
    const index = segments.findIndex(segment => segment.id === segmentId);
    const segment = segments[index] ?? refuse('unknown-segment');
    const edited = editSegment(segment, text);
    this.#store.edit(id, { segments: segments.with(index, edited) });
    return edited;
  }

  renameSpeaker(id: string, speakerId: string, name: string): void {
    const { speakers } = this.#store.known(id);
    if (!speakers.some(speaker => speaker.id === speakerId)) refuse('unknown-speaker');
    this.#store.edit(id, { speakers: renameSpeaker(speakers, speakerId, name) });
  }

  archive(id: string, archived: boolean): void {
    if (this.#store.known(id).status === 'recording') refuse('call-recording');
    this.#store.edit(id, { archived });
  }

  /** A failed call is transcribed again. */
  retry(id: string): void {
    const { status, audio } = this.#store.known(id);
    if (status === 'ready') refuse('call-ready');
    if (status !== 'failed' || this.#store.isRemoving(id)) refuse('call-busy');
    if (audio === 'expired') refuse('audio-expired');
    this.#queue.again(id);
    this.#store.update(id, { status: 'queued', error: null, progress: null, stage: null });
    this.#pump();
  }

  /** Doesn't wait for the summary. */
  summarize(id: string, choice: DigestChoice | null): void {
    const { status, segments, digest } = this.#store.known(id);
    if (status === 'recording') refuse('call-recording');
    if (status !== 'ready' || this.#store.isRemoving(id)) refuse('call-busy');
    const summaries = this.#summaries;
    if (summaries.busy(id)) refuse('call-busy');
    if (summaries.shouldDigest(segments)) summaries.run(id, shownDigest(digest), choice);
    else this.#store.update(id, { digest: { status: 'skipped' } });
  }

  async remove(id: string): Promise<void> {
    const { unserve, emit } = this.#options;
    this.#store.known(id);
    if (this.#recording.isRecording(id)) {
      await this.#recording.stop(true);
      return;
    }
    await this.#store.remove(id, () => {
      this.#queue.cancel(id);
      this.#summaries.drop(id);
      unserve(this.#store.callDir(id));
    });
    emit({ type: 'removed', id });
  }

  /** The address at which a window plays the call. */
  async audioUrl(id: string): Promise<string> {
    const { folder, name } = await this.audioFile(id);
    return this.#options.serve(folder, name);
  }

  async audioFile(id: string): Promise<{ readonly folder: string; readonly name: string }> {
    const { status, audio } = this.#store.known(id);
    if (status === 'recording') refuse('call-recording');
    const name = audio === 'expired' ? null : await this.#archive.files.playable(id);
    return { folder: this.#store.callDir(id), name: name ?? refuse('audio-expired') };
  }

  /** Makes a call of a finished file, and takes the file away. Where that fails, the file stays. */
  async addImported(recording: ImportedRecording): Promise<CallSummary> {
    if (this.#isDisposed) refuse('application-closing');
    const id = randomUUID();
    const call = importedCall(id, recording, this.#store.state.engine, this.#now());
    this.#store.createDir(id);
    try {
      // A crash before the end finds a recording cut short, and the next start takes that up.
      this.#store.put({ ...call, status: 'recording' }, false);
      renameSync(recording.wav, this.#store.audioFile(id));
    } catch (error) {
      this.#store.forget(id);
      this.#store.deleteDirSync(id);
      throw error;
    }
    this.#store.update(id, { status: 'queued' });
    this.#goOn();
    return summaryOf(call);
  }

  catalogChanged(): void {
    this.#preselectEngine();
    this.#goOn();
  }

  modelsChanged(): void {
    if (this.#isDisposed) return;
    const { models, emit } = this.#options;
    const state = models.state();
    const news = this.#modelsNews.of(state);
    if (news === 'state') this.#emitState();
    else if (news === 'progress') emit({ type: 'models', models: state });
    if (models.usable()) this.#pump();
  }

  /** Who hasn't chosen yet begins with what can be had. */
  #preselectEngine(): void {
    const { models, serverOffer } = this.#options;
    const { setupDone, engine } = this.#store.state;
    if (setupDone || engine !== 'local' || models.state().status !== 'unavailable') return;
    if (serverOffer()) this.#store.save({ engine: 'server' });
  }

  #assertLocalEngine(): void {
    if (this.#options.models.state().status === 'unavailable') refuse('local-unavailable');
  }

  /** Something changed by which the queue may get on. */
  #goOn(): void {
    this.#emitState();
    this.#pump();
  }

  #pump(): void {
    if (this.#isDisposed) return;
    this.#queue
      .pump()
      .catch(error => this.#options.log(`transcription: queue: ${messageOf(error)}`));
  }

  #emitState(): void {
    if (!this.#isDisposed) this.#options.emit({ type: 'state', snapshot: this.#snapshot() });
  }

  #snapshot(): TranscriptionSnapshot {
    const { serverOffer, models } = this.#options;
    const { setupDone, engine, retentionDays, rtf } = this.#store.state;
    const liveSegments = this.#recording.live();
    return {
      setupDone,
      engine,
      retentionDays,
      server: serverOffer(),
      models: models.state(),
      hardware: this.#judge?.(rtf) ?? null,
      permissions: this.#permits.current,
      recording: this.#recording.shown(),
      ...(liveSegments && { liveSegments }),
      calls: this.#store.summaries(this.#recording.hiddenCall()),
    };
  }

  /** Null where the computer can't be judged; the next question tries again. */
  async #hardware(): Promise<HardwareVerdict | null> {
    const judge = await this.#probe().catch(() => null);
    return judge?.(this.#store.state.rtf) ?? null;
  }

  /** Never waits: what isn't known yet counts as too weak. */
  #liveMode(source: RecordingOrigin): 'text' | 'levels' {
    const { hasLiveDrafts, models } = this.#options;
    const { engine, rtf } = this.#store.state;
    const canShow =
      hasLiveDrafts &&
      source === 'native' &&
      engine === 'local' &&
      models.usable() &&
      this.#judge?.(rtf).level === 'ok';
    return canShow ? 'text' : 'levels';
  }

  /** A call may be recorded before the models are there: it waits for them. */
  #detecting(): boolean {
    const { setupDone, engine } = this.#store.state;
    if (!setupDone || this.#isDisposed || !this.#options.isSignedIn()) return false;
    const canComeLater =
      engine === 'local' && this.#options.models.state().status !== 'unavailable';
    return canComeLater || this.#queue.ready() !== null;
  }

  async #dispose(): Promise<void> {
    const { models, worker, capture } = this.#options;
    this.#isDisposed = true;
    this.#archive.dispose();
    const recorded = this.#recording.dispose();
    this.#queue.abort();
    this.#summaries.clear();
    models.dispose();
    worker.dispose();
    try {
      await recorded;
    } finally {
      await capture.dispose();
    }
  }
}

function importedCall(
  id: string,
  { title, appName, durationSec, fileName }: ImportedRecording,
  engine: TranscriptionEngine,
  now: number,
): CallRecord {
  return newCallRecord({
    id,
    title,
    appId: IMPORT_APP_ID,
    appName,
    startedAt: now,
    durationSec: Math.round(durationSec),
    status: 'queued',
    engine,
    source: { kind: 'import', fileName },
  });
}

function refuse(reason: TranscriptionError): never {
  throw new Error(reason);
}
