/** The calls of this computer as a window shows them, and what the user does with recordings. */
import type { DigestChoice } from '../../domain/calls/call-digest.ts';
import type { CallRecord, TranscriptionEngine } from '../../domain/calls/call-record.ts';
import type { CallSummary } from '../../domain/calls/call-summary.ts';
import type {
  CapturePermission,
  PermissionValue,
  RecordingRequest,
  RecordingState,
} from '../../domain/calls/recording.ts';
import type {
  RetentionDays,
  TranscriptionEvent,
  TranscriptionSnapshot,
} from '../../domain/calls/transcription-state.ts';
import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { draftKeyOf } from '../chats/draft-store.ts';
import type { Capabilities } from '../ports/capabilities.ts';
import type { AudioCapture } from './browser/audio-capture.ts';
import { BrowserRecording, type MicrophonePermission } from './browser-recording.ts';
import { CallCard } from './call-card.ts';
import { CallFailures, type OnFailure } from './call-failures.ts';
import { draftOfSnapshot, withPhrase } from './live-draft.ts';
import { localTranscriptionUnavailable } from './local-transcription.ts';
import { RecordingClock } from './recording-clock.ts';

export interface TranscriptionDeps
  extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'drafts' | 'patchUi' | 'newChat'> {
  readonly capabilities: Pick<Capabilities, 'transcription'>;
  /** Where the page records by itself. */
  readonly audioCapture?: AudioCapture | undefined;
}

/** A call as a file for an agent. */
export interface DiscussedCall {
  readonly name: string;
  readonly text: string;
}

export class TranscriptionController {
  readonly #core: TranscriptionDeps;
  readonly #failures: CallFailures;
  readonly #card: CallCard;
  readonly #recording: BrowserRecording;
  readonly #clock = new RecordingClock();
  #loading: Promise<void> | undefined;
  /** What follows only then happens once, whatever the user changes afterwards. */
  #opened = false;
  #permissionsAsked = false;
  #modelsInstalled = false;
  #measured = false;
  #disposed = false;

  constructor(core: TranscriptionDeps) {
    this.#core = core;
    this.#failures = new CallFailures(core.toasts);
    this.#card = new CallCard({ ...core, failures: this.#failures });
    this.#recording = new BrowserRecording({
      ...core,
      failures: this.#failures,
      capture: core.audioCapture,
      onStarted: recording => this.#began(recording),
    });
  }

  /** Not for another computer that is shown. */
  get available(): boolean {
    return this.#core.capabilities.transcription !== null;
  }

  load(): Promise<void> {
    if (!this.available || this.#disposed) return Promise.resolve();
    this.#loading ??= this.#load().finally(() => {
      this.#loading = undefined;
    });
    return this.#loading;
  }

  onEvent(event: TranscriptionEvent): void {
    const { store } = this.#core;
    switch (event.type) {
      case 'state':
        this.#recording.observeSnapshot(event.snapshot.recording);
        this.#adopt(event.snapshot);
        if (!event.snapshot.recording) this.#recordingEnded();
        break;
      case 'models':
        this.#patchSnapshot({ models: event.models });
        void this.#measureHardware();
        break;
      case 'call':
        this.#callChanged(event.call);
        break;
      case 'removed':
        this.#card.removed(event.id);
        break;
      case 'recording':
        this.#recording.observeRecording(event.recording);
        this.#patchSnapshot({ recording: event.recording });
        if (event.recording) this.#clock.began(event.recording);
        else this.#recordingEnded();
        break;
      case 'live':
        store.patch(({ transcriptionLive }) => ({
          transcriptionLive: withPhrase(transcriptionLive, event.callId, event.segment),
        }));
        break;
      case 'level':
        this.#recording.observeLevels(event.me, event.them);
        break;
      case 'open':
        this.#openFromNotification(event.id);
        break;
    }
  }

  show(): void {
    this.#core.patchUi({ view: 'transcription', projectPath: null, transcriptionCallId: null });
    this.#sectionOpened();
  }

  openCall(id: string): void {
    this.#card.open(id);
    this.#sectionOpened();
  }

  closeCall(): void {
    this.#card.close();
  }

  retryCallRead(id: string): Promise<void> {
    return this.#card.retryRead(id);
  }

  async setEngine(engine: TranscriptionEngine): Promise<void> {
    const before = this.#snapshot?.engine;
    this.#patchSnapshot({ engine });
    this.#installModelsOnce();
    const changing = this.#core.ports.transcription.setEngine(engine);
    const changed = await this.#failures.succeeded(changing);
    if (!changed && before !== undefined) this.#patchSnapshot({ engine: before });
  }

  async setRetention(retentionDays: RetentionDays): Promise<void> {
    const before = this.#snapshot?.retentionDays;
    this.#patchSnapshot({ retentionDays });
    const changing = this.#core.ports.transcription.setRetention(retentionDays);
    const changed = await this.#failures.succeeded(changing);
    if (!changed && before !== undefined) this.#patchSnapshot({ retentionDays: before });
  }

  async completeSetup(): Promise<void> {
    const completing = this.#core.ports.transcription.completeSetup();
    if (await this.#failures.succeeded(completing)) this.#patchSnapshot({ setupDone: true });
  }

  async installModels(): Promise<void> {
    await this.#failures.succeeded(this.#core.ports.transcription.installModels());
  }

  async pauseModels(): Promise<void> {
    await this.#failures.succeeded(this.#core.ports.transcription.pauseModels());
  }

  async requestPermission(kind: CapturePermission): Promise<void> {
    const asking = this.#core.ports.transcription.requestPermission(kind);
    const permissions = await this.#failures.guarded(asking, null);
    if (permissions) this.#patchSnapshot({ permissions });
  }

  /** Answers whether a recording has begun. Without a kind, what is going on decides. */
  async startRecording(kind?: RecordingRequest): Promise<boolean> {
    const { capabilities, ports, toasts } = this.#core;
    if (localTranscriptionUnavailable(this.#snapshot)) {
      toasts.toastKey('transcription.error.local-unavailable', 'error');
      return false;
    }
    if (capabilities.transcription?.capture === 'browser') {
      return this.#recording.start(kind ?? 'auto');
    }
    return this.#begin(ports.transcription.startRecording('native', kind));
  }

  /** A recording of the microphone takes what the computer plays as well. */
  includeSystemAudio(): Promise<boolean> {
    return this.#begin(this.#core.ports.transcription.includeSystemAudio());
  }

  stopRecording(discard: boolean): Promise<void> {
    return this.#recording.stop(discard);
  }

  watchBrowserMicrophone(listener: (permission: PermissionValue) => void): () => void {
    return this.#recording.watchMicrophone(listener);
  }

  requestBrowserMicrophone(): Promise<MicrophonePermission> {
    return this.#recording.requestMicrophone();
  }

  /** For how many seconds the recording has run. */
  elapsed(recording: Pick<RecordingState, 'callId' | 'startedAt'>, now?: number): number {
    return this.#clock.elapsed(recording, now);
  }

  /** These answer whether the change was saved. `onFailure` shows in place what went wrong. */
  renameCall(id: string, title: string, onFailure?: OnFailure): Promise<boolean> {
    const open = this.#core.store.get().ui.transcriptionCallId;
    return this.#card.renameCall(id, title, this.#whileShown(open, onFailure));
  }

  updateSegment(
    id: string,
    segmentId: string,
    text: string,
    onFailure?: OnFailure,
  ): Promise<boolean> {
    return this.#card.updateSegment(id, segmentId, text, this.#whileShown(id, onFailure));
  }

  renameSpeaker(
    id: string,
    speakerId: string,
    name: string,
    onFailure?: OnFailure,
  ): Promise<boolean> {
    return this.#card.renameSpeaker(id, speakerId, name, this.#whileShown(id, onFailure));
  }

  archiveCall(id: string, archived: boolean): Promise<boolean> {
    return this.#card.archiveCall(id, archived);
  }

  removeCall(id: string, onFailure?: OnFailure): Promise<boolean> {
    return this.#card.removeCall(id, onFailure);
  }

  /** A failed call is transcribed again. */
  async retryCall(id: string): Promise<void> {
    await this.#failures.succeeded(this.#core.ports.transcription.retry(id));
  }

  summarize(id: string, choice?: DigestChoice): Promise<void> {
    return this.#card.summarize(id, choice);
  }

  /** Where the call's sound can be played from; null once it is gone or can't be had. */
  audioUrl(id: string): Promise<string | null> {
    return this.#card.audioUrl(id);
  }

  /** The open call as it is by now. */
  latestCall(id: string): CallRecord | null {
    return this.#card.latestCall(id);
  }

  /** Begins a task about the call. Answers whether its file could be attached. */
  async discuss({ name, text }: DiscussedCall, prompt: string): Promise<boolean> {
    const { ports, drafts, newChat } = this.#core;
    const attaching = ports.files.attachText(name, text, 'text/markdown');
    const attachments = await this.#failures.guarded(attaching, []);
    if (attachments.length === 0 || this.#disposed) return false;
    newChat();
    drafts.attach(draftKeyOf(null), attachments);
    drafts.set(draftKeyOf(null), draft => (draft.text === '' ? { text: prompt } : {}));
    return true;
  }

  dispose(): void {
    this.#disposed = true;
    this.#recording.dispose();
    this.#card.dispose();
  }

  get #snapshot(): TranscriptionSnapshot | null {
    return this.#core.store.get().transcription;
  }

  #patchSnapshot(change: Partial<TranscriptionSnapshot>): void {
    this.#core.store.patch(({ transcription }) =>
      transcription ? { transcription: { ...transcription, ...change } } : {},
    );
  }

  async #load(): Promise<void> {
    const { store, ports } = this.#core;
    const before = this.#snapshot;
    if (!before) store.patch({ transcriptionLoadError: null });
    try {
      const snapshot = await ports.transcription.state();
      // What an event told meanwhile is newer.
      if (this.#disposed || this.#snapshot !== before) return;
      if (snapshot.recording) this.#clock.began(snapshot.recording, null);
      this.#recording.observeInitialRecording(snapshot.recording);
      this.#adopt(snapshot);
    } catch (error) {
      if (this.#disposed || this.#snapshot) return;
      const tooOld = portErrorCode(error) === 'unknown-port-method';
      store.patch({ transcriptionLoadError: tooOld ? 'upgrade' : 'retry' });
    }
  }

  #adopt(transcription: TranscriptionSnapshot): void {
    this.#core.store.patch(({ transcriptionLive }) => ({
      transcription,
      transcriptionLoadError: null,
      transcriptionLive: draftOfSnapshot(transcriptionLive, transcription),
    }));
    this.#prepare();
  }

  #recordingEnded(): void {
    this.#clock.clear();
    this.#core.store.patch({ transcriptionLevels: null });
  }

  #callChanged(call: CallSummary): void {
    this.#core.store.patch(({ transcription, transcriptionLive: live }) => ({
      transcription: transcription && {
        ...transcription,
        calls: withCall(transcription.calls, call),
      },
      transcriptionLive: live?.callId === call.id && isThrough(call) ? null : live,
    }));
    const isOpen = this.#core.store.get().ui.transcriptionCallId === call.id;
    if (call.archived && isOpen) this.#card.close();
    this.#card.callChanged(call);
  }

  /** Of a recording under way its card is shown, as nothing of its call can be read yet. */
  #openFromNotification(id: string): void {
    const { store, patchUi } = this.#core;
    const recording = this.#snapshot?.recording;
    if (id !== '' && id !== recording?.callId) {
      this.openCall(id);
      return;
    }
    this.show();
    const { transcriptionFocusRecording } = store.get().ui;
    if (recording) patchUi({ transcriptionFocusRecording: transcriptionFocusRecording + 1 });
  }

  async #begin(starting: Promise<RecordingState>): Promise<boolean> {
    const recording = await this.#failures.guarded(starting, null);
    if (recording) this.#began(recording);
    return recording !== null;
  }

  #began(recording: RecordingState): void {
    this.#clock.began(recording);
    this.#patchSnapshot({ recording });
  }

  /** A failure shows in place only while the user still looks at that place. */
  #whileShown(callId: string | null, onFailure: OnFailure | undefined): OnFailure | undefined {
    if (!onFailure) return undefined;
    return error => {
      const { view, transcriptionCallId } = this.#core.store.get().ui;
      const isShown = view === 'transcription' && transcriptionCallId === callId;
      if (isShown) onFailure(error);
      else this.#failures.report(error);
    };
  }

  #sectionOpened(): void {
    this.#opened = true;
    if (this.#snapshot) this.#prepare();
    else void this.load();
  }

  /** Whoever never looks at calls is asked nothing, and downloads nothing. */
  #prepare(): void {
    void this.#measureHardware();
    this.#installModelsOnce();
    void this.#askPermissions();
  }

  async #askPermissions(): Promise<void> {
    const snapshot = this.#snapshot;
    const { transcription } = this.#core.capabilities;
    if (!this.#opened || this.#permissionsAsked || !snapshot) return;
    if (localTranscriptionUnavailable(snapshot) || transcription?.capture === 'browser') return;
    this.#permissionsAsked = true;
    if (snapshot.permissions.microphone === 'prompt') await this.requestPermission('microphone');
    const { systemAudio } = (this.#snapshot ?? snapshot).permissions;
    if (!this.#disposed && systemAudio === 'prompt') await this.requestPermission('systemAudio');
  }

  #installModelsOnce(): void {
    const snapshot = this.#snapshot;
    if (!this.#opened || this.#modelsInstalled || !this.#transcribesHere(snapshot)) return;
    const { models } = snapshot;
    const wanted =
      models.status === 'missing' || (models.status === 'downloading' && models.paused);
    if (!wanted) return;
    this.#modelsInstalled = true;
    void this.installModels();
  }

  async #measureHardware(): Promise<void> {
    const snapshot = this.#snapshot;
    if (this.#measured || !this.#transcribesHere(snapshot)) return;
    if (snapshot.models.status !== 'ready' || snapshot.hardware?.rtf !== null) return;
    this.#measured = true;
    try {
      const hardware = await this.#core.ports.transcription.measureHardware();
      if (!this.#disposed) this.#patchSnapshot({ hardware });
    } catch {
      // Nothing depends on it: the setup then says less about how fast this computer is.
    }
  }

  #transcribesHere(snapshot: TranscriptionSnapshot | null): snapshot is TranscriptionSnapshot {
    const { transcription } = this.#core.capabilities;
    return transcription?.models === 'download' && snapshot?.engine === 'local';
  }
}

function isThrough({ status }: CallSummary): boolean {
  return status === 'ready' || status === 'failed';
}

/** A new call comes first. */
function withCall(calls: readonly CallSummary[], call: CallSummary): readonly CallSummary[] {
  const known = calls.some(({ id }) => id === call.id);
  return known ? calls.map(other => (other.id === call.id ? call : other)) : [call, ...calls];
}
