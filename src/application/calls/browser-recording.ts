/**
 * What a page does itself for a recording. On the desktop the main process captures the sound; a page in
 * a browser records a tab and the microphone, and sends both to its host.
 */
import type {
  PermissionValue,
  RecordingRequest,
  RecordingState,
} from '../../domain/calls/recording.ts';
import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { AudioCapture, CaptureChoice } from './browser/audio-capture.ts';
import { AudioUploadQueue } from './browser/audio-upload-queue.ts';
import type { CallFailures } from './call-failures.ts';

const LEVELS_PERIOD_MS = 200;
/** Whoever feeds a recording is heard by then. */
export const ORPHAN_RECORDING_MS = 3000;

interface RecordingDeps extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts'> {
  readonly failures: CallFailures;
  readonly capture: AudioCapture | undefined;
  readonly onStarted: (recording: RecordingState) => void;
}

export type MicrophonePermission = Exclude<PermissionValue, 'prompt'>;

/** A recording that is about to begin. */
interface Start {
  readonly done: Promise<boolean>;
  /** The user has changed their mind; true throws away what was heard. */
  stop?: boolean;
  /** The sound could not be sent. */
  isLost?: boolean;
}

/** This page's own recording. */
interface Upload {
  readonly callId: string;
  readonly queue: AudioUploadQueue;
  /** The host has shown it. */
  isShown: boolean;
}

export class BrowserRecording {
  readonly #core: RecordingDeps;
  #starting: Start | undefined;
  #upload: Upload | undefined;
  #levelsTimer: ReturnType<typeof setInterval> | undefined;
  #orphanTimer: ReturnType<typeof setTimeout> | undefined;
  #isFed = false;
  #disposed = false;

  constructor(core: RecordingDeps) {
    this.#core = core;
  }

  /** Answers whether a recording has begun. */
  async start(kind: RecordingRequest): Promise<boolean> {
    const { capture, toasts } = this.#core;
    if (!capture) {
      toasts.toastKey('transcription.error.noCapture', 'error');
      return false;
    }
    if (this.#upload) return true;
    if (this.#starting) return this.#starting.done;
    const { promise: done, resolve } = Promise.withResolvers<boolean>();
    const start: Start = { done };
    this.#starting = start;
    try {
      resolve(await this.#begin(kind, capture, start));
    } catch (error) {
      // Told by the start itself; a stop or an earlier failure has said enough.
      if (this.#wants(start)) this.#core.failures.report(error);
      resolve(false);
    } finally {
      this.#starting = undefined;
    }
    return done;
  }

  async stop(discard: boolean): Promise<void> {
    const { capture, failures, ports } = this.#core;
    if (this.#starting && !this.#upload) {
      this.#starting.stop = discard;
      void capture?.stop();
      await this.#starting.done;
      return;
    }
    const upload = this.#upload;
    if (upload) {
      await this.#endCapture();
      await upload.queue.flush();
    }
    await failures.guarded(ports.transcription.stopRecording(discard), undefined);
  }

  /** The host has told of all calls anew. */
  observeSnapshot(recording: RecordingState | null): void {
    const upload = this.#upload;
    if (!upload) return;
    if (recording?.callId === upload.callId) upload.isShown = true;
    else if (upload.isShown) this.#endedByHost(upload);
  }

  observeRecording(recording: RecordingState | null): void {
    const upload = this.#upload;
    if (upload && recording?.callId !== upload.callId) this.#endedByHost(upload);
  }

  /** A tab that was closed leaves a recording behind which nobody feeds any more. */
  observeInitialRecording(recording: RecordingState | null): void {
    if (recording?.source !== 'browser' || recording.callId === this.#upload?.callId) return;
    this.#isFed = false;
    clearTimeout(this.#orphanTimer);
    this.#orphanTimer = setTimeout(
      () => void this.#stopOrphan(recording.callId),
      ORPHAN_RECORDING_MS,
    );
  }

  observeLevels(me: number, them: number): void {
    this.#isFed = true;
    if (!this.#upload) this.#core.store.patch({ transcriptionLevels: { me, them } });
  }

  /** Tells at once, and again with each change. Gives the function that ends the watch. */
  watchMicrophone(listener: (permission: PermissionValue) => void): () => void {
    const { capture } = this.#core;
    if (capture) return capture.watchMicrophone(listener);
    listener('unsupported');
    return () => {};
  }

  async requestMicrophone(): Promise<MicrophonePermission> {
    return (await this.#core.capture?.requestMicrophone()) ?? 'unsupported';
  }

  /** The host ends a recording by itself that gets no more sound. */
  dispose(): void {
    this.#disposed = true;
    if (this.#upload || this.#starting) void this.#core.capture?.stop();
    clearInterval(this.#levelsTimer);
    clearTimeout(this.#orphanTimer);
  }

  async #begin(kind: RecordingRequest, capture: AudioCapture, start: Start): Promise<boolean> {
    const { ports, store, onStarted } = this.#core;
    let hasEnded = false;
    const queue = new AudioUploadQueue(error => this.#uploadFailed(error, start, queue));
    const endEarly = async () => {
      queue.cancel();
      await capture.stop();
      return false;
    };
    const { tab } = await capture
      .start(
        (channel, pcm) => queue.push(channel, pcm),
        () => {
          hasEnded = true;
          if (this.#upload?.queue === queue) void this.stop(false);
        },
        choiceOf(kind),
      )
      .catch(error => {
        queue.cancel();
        throw error;
      });
    if (!this.#wants(start)) return endEarly();

    const asked = kind !== 'meeting' && tab ? 'call' : 'meeting';
    const recording = await ports.transcription
      .startRecording('browser', asked)
      .catch(async error => {
        await endEarly();
        throw error;
      });
    const { callId } = recording;
    if (this.#disposed || start.isLost) {
      if (!this.#disposed) await ports.transcription.remove(callId).catch(() => {});
      return endEarly();
    }
    const isShown = store.get().transcription?.recording?.callId === callId;
    this.#upload = { callId, queue, isShown };
    onStarted(recording);
    this.#levelsTimer = setInterval(
      () => store.patch({ transcriptionLevels: capture.levels() }),
      LEVELS_PERIOD_MS,
    );
    queue.connect((channel, pcm) => ports.transcription.appendAudio(callId, channel, pcm));
    if (hasEnded || start.stop !== undefined) await this.stop(start.stop ?? false);
    return true;
  }

  /** Whether the start should go on, and its failure be told. */
  #wants({ stop, isLost }: Start): boolean {
    return !this.#disposed && stop === undefined && !isLost;
  }

  #uploadFailed(error: unknown, start: Start, queue: AudioUploadQueue): void {
    if (!this.#disposed) this.#core.failures.report(error);
    if (this.#upload?.queue === queue) {
      void this.stop(false);
    } else {
      start.isLost = true;
      void this.#core.capture?.stop();
    }
  }

  #endedByHost({ queue }: Upload): void {
    queue.cancel();
    void this.#endCapture();
    this.#core.toasts.toastKey('transcription.recording.endedByHost');
  }

  /** The last sound still reaches the queue. */
  #endCapture(): Promise<void> {
    const { capture, store } = this.#core;
    this.#upload = undefined;
    clearInterval(this.#levelsTimer);
    store.patch({ transcriptionLevels: null });
    return capture?.stop() ?? Promise.resolve();
  }

  async #stopOrphan(callId: string): Promise<void> {
    const { store, ports, toasts, failures } = this.#core;
    const isLeft = store.get().transcription?.recording?.callId === callId;
    if (this.#disposed || this.#isFed || this.#upload || !isLeft) return;
    toasts.toastKey('transcription.recording.orphaned');
    try {
      await ports.transcription.stopRecording(false);
    } catch (error) {
      if (portErrorCode(error) !== 'not-recording') failures.report(error);
    }
  }
}

function choiceOf(kind: RecordingRequest): CaptureChoice {
  if (kind === 'meeting') return { micOnly: true };
  return kind === 'auto' ? { tabOptional: true } : {};
}
