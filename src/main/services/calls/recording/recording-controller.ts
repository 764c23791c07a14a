/** Records calls on this computer, one at a time, and makes each a call that can be transcribed. */
import { randomUUID } from 'node:crypto';
import type {
  AudioChannel,
  LiveSegment,
  RecordingOrigin,
  RecordingRequest,
  RecordingState,
} from '../../../../domain/calls/recording.ts';
import {
  isTranscriptionError,
  type TranscriptionError,
} from '../../../../domain/calls/transcription-errors.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { type DetectedCall, holdersOf } from '../detection/call-processes.ts';
import { Detector } from '../detection/detector.ts';
import type { CallRecording, RecordingOptions } from '../service/service-parts.ts';
import type { ActiveRecording } from './active-recording.ts';
import { finishRecording, type RecordingEnd } from './finish-recording.ts';
import { type HeardProcesses, NativeSound } from './native-sound.ts';
import { type LiveDraft, RecordedSound, writeErrorCode } from './recorded-sound.ts';
import { Recorder } from './recorder.ts';
import type { RecordingNotifier } from './recording-notifier.ts';
import { type RecordingStart, recordedCall, recordingState } from './recording-records.ts';
import {
  chooseTarget,
  type RecordingTarget,
  SYSTEM_SOUND,
  type TargetOptions,
  targetOf,
} from './recording-target.ts';
import { widenRecording } from './widen-recording.ts';

const MAX_RECORDING_SECONDS = 2 * 60 * 60;
const LIVE_SEGMENTS_KEPT = 200;
/** A tab that is silent for so long is gone, or can't hand its sound over. */
const BROWSER_AUDIO_TIMEOUT_MS = 10_000;

export interface RecordingControllerOptions extends RecordingOptions, TargetOptions {
  readonly notifier: Pick<RecordingNotifier, 'recordingStarted' | 'recordingLimit'> | null;
  /** Gives the release. */
  readonly keepAwake: () => () => void;
  readonly startDraft?: (
    callId: string,
    modelsRoot: string,
    onSegment: (segment: LiveSegment) => void,
  ) => LiveDraft | null;
  readonly maxSeconds?: number;
  readonly tabTimeoutMs?: number;
}

/** A recording whose file is being made. */
interface Opening {
  readonly caller: string | null;
  readonly done: PromiseWithResolvers<void>;
  isCancelled: boolean;
}

interface Start extends RecordingStart {
  readonly caller: string | null;
}

export class RecordingController implements CallRecording {
  readonly #options: RecordingControllerOptions;
  readonly #detector: Detector | null;
  readonly #turns = new SerialQueue<'native'>();
  readonly #finishing = new Set<Promise<void>>();
  #opening: Opening | null = null;
  #active: ActiveRecording | null = null;
  #phrases: readonly LiveSegment[] = [];
  /** How often the user wanted no recording. */
  #stops = 0;

  constructor(options: RecordingControllerOptions) {
    this.#options = options;
    const { capture, detect, detecting, os, now, log } = options;
    this.#detector =
      detect && capture.available
        ? new Detector({
            os,
            now,
            log,
            processes: () => capture.processes(),
            active: detecting,
            recording: () => this.#active?.state ?? null,
            start: call =>
              this.#begin({ target: targetOf(call), source: 'native', caller: null, auto: true }),
            widen: call => this.#widen(targetOf(call)),
            stop: discard => this.#finish({ by: 'call', discard }),
            confirm: () => this.#confirm(),
          })
        : null;
  }

  start(): void {
    this.#detector?.start();
  }

  async startRecording(
    source: RecordingOrigin,
    caller: string | null,
    kind: RecordingRequest,
  ): Promise<RecordingState> {
    const stops = this.#stops;
    const chosen = await chooseTarget(source, kind, this.#options);
    if (this.#stops !== stops) refuse('not-recording');
    return this.#begin({
      ...chosen,
      source,
      caller: source === 'browser' ? caller : null,
      auto: false,
    });
  }

  async includeSystemAudio(): Promise<RecordingState> {
    const recording = this.#active;
    if (!recording?.native) refuse('not-recording');
    await this.#widen(SYSTEM_SOUND);
    return recording.state;
  }

  async appendAudio(
    callId: string,
    channel: AudioChannel,
    pcm: Uint8Array,
    caller: string | null,
  ): Promise<void> {
    const recording = this.#active;
    if (!recording || recording.native || recording.state.callId !== callId) {
      refuse('not-recording');
    }
    if (recording.caller && caller && recording.caller !== caller) refuse('not-recording');
    recording.lastSoundAt = this.#options.now();
    const failure = await this.#write(recording, channel, pcm);
    if (failure) refuse(failure);
  }

  async stop(discard: boolean): Promise<void> {
    this.#stops += 1;
    if (!this.#opening) return this.#finish({ by: 'user', discard });
    this.#opening.isCancelled = true;
    await this.#opening.done.promise;
  }

  callerGone(caller: string): void {
    if (this.#opening?.caller === caller) this.#opening.isCancelled = true;
    if (this.#active?.caller !== caller) return;
    this.#log('the recording tab is gone; the recording ends');
    void this.#finish({ by: 'call' });
  }

  shown(): RecordingState | null {
    return this.#active?.isShown ? this.#active.state : null;
  }

  hiddenCall(): string | null {
    return this.#active && !this.#active.isShown ? this.#active.state.callId : null;
  }

  live(): readonly LiveSegment[] | null {
    return this.shown()?.live === 'text' ? this.#phrases : null;
  }

  isRecording(callId: string): boolean {
    return this.#active?.state.callId === callId;
  }

  /** What runs becomes a call that the next start transcribes. */
  async dispose(): Promise<void> {
    this.#detector?.stop();
    await this.#opening?.done.promise;
    // Nobody is left to be told, and a voice message that was never confirmed is no call.
    const discard = this.#active?.confirm != null;
    await this.#finish({ by: 'call', discard });
    await Promise.all(this.#finishing);
  }

  async #begin(start: Start): Promise<RecordingState> {
    const { closing, now } = this.#options;
    if (closing()) refuse('application-closing');
    if (this.#active || this.#opening) refuse('already-recording');
    const recording = await this.#open(start);
    if (recording.native) await this.#hear(recording);
    else this.#watchTab(recording);
    if (!this.#isActive(recording)) return recording.state;
    recording.isShown = true;
    this.#options.store.announce(recording.state.callId);
    this.#detector?.seen();
    recording.lastSoundAt = now();
    this.#tellRecording(recording);
    if (start.auto && recording.call) this.#notify(recording, recording.call);
    return recording.state;
  }

  /** To be asked after every wait: the recording may have ended. */
  #isActive(recording: ActiveRecording): boolean {
    return this.#active === recording;
  }

  /** Makes the folder, the file and the call. Leaves none of them behind when it fails. */
  async #open(start: Start): Promise<ActiveRecording> {
    const { store, closing, keepAwake, liveMode, now, log } = this.#options;
    const callId = randomUUID();
    const letSleep = keepAwake();
    const opening: Opening = {
      caller: start.caller,
      done: Promise.withResolvers(),
      isCancelled: false,
    };
    this.#opening = opening;
    let recorder: Recorder | undefined;
    try {
      const live = this.#options.startDraft ? liveMode(start.source) : 'levels';
      const state = recordingState(callId, start, { startedAt: now(), live });
      store.createDir(callId);
      recorder = await Recorder.open({
        file: store.audioFile(callId),
        onLevel: (me, them) => {
          if (this.isRecording(callId)) this.#options.emit({ type: 'level', me, them });
        },
      });
      if (closing()) refuse('application-closing');
      if (opening.isCancelled) refuse('not-recording');
      store.put(recordedCall(state, store.state.engine), false);
      const recording = this.#activate(state, start, recorder, letSleep);
      this.#active = recording;
      return recording;
    } catch (error) {
      log(`transcription: start recording: ${messageOf(error)}`);
      letSleep();
      await recorder?.close().catch(() => {});
      store.forget(callId);
      store.deleteDirSync(callId);
      if (closing()) refuse('application-closing');
      if (opening.isCancelled) refuse('not-recording');
      refuse(writeErrorCode(error));
    } finally {
      this.#opening = null;
      opening.done.resolve();
    }
  }

  #activate(
    state: RecordingState,
    { source, target, caller, deniedCall }: Start,
    recorder: Recorder,
    letSleep: () => void,
  ): ActiveRecording {
    const { capture, log, now } = this.#options;
    this.#phrases = [];
    const sound = new RecordedSound({
      recorder,
      draft: this.#startDraft(state),
      failed: failure => {
        // Not awaited: the end waits for the capture, and the capture for whoever writes its sound.
        if (this.#isActive(recording)) void this.#finish({ by: 'failed', failure });
      },
      log,
    });
    const native =
      source === 'browser'
        ? null
        : new NativeSound({
            capture,
            turns: this.#turns,
            log,
            isWanted: () => this.#isActive(recording),
            write: async (channel, pcm) => {
              await this.#write(recording, channel, pcm);
            },
            processes: () => this.#processesOf(recording),
            fillGap: () => this.#fillGap(recording),
            released: () => {
              this.#log('the call app let the microphone go; the recording ends');
              void this.#finish({ by: 'call' });
            },
            lost: () => void this.#finish({ by: 'failed' }),
          });
    const recording: ActiveRecording = {
      state,
      call: target.call,
      otherCall: deniedCall ?? target.browser ?? null,
      heard: state.kind === 'meeting' ? null : target.pids,
      sound,
      native,
      caller,
      letSleep,
      isShown: false,
      isWidening: false,
      isDraining: false,
      lastSoundAt: now(),
      watchdog: undefined,
      confirm: null,
    };
    return recording;
  }

  #startDraft({ callId, live }: RecordingState): LiveDraft | null {
    const { startDraft, modelsRoot, emit } = this.#options;
    if (live !== 'text' || !startDraft) return null;
    return startDraft(callId, modelsRoot(), segment => {
      if (this.isRecording(callId)) {
        this.#phrases = [...this.#phrases, segment].slice(-LIVE_SEGMENTS_KEPT);
      }
      emit({ type: 'live', callId, segment });
    });
  }

  /** A recording that can't hear anything leaves nothing behind. */
  async #hear(recording: ActiveRecording): Promise<void> {
    const { store, changed, log } = this.#options;
    try {
      await recording.native?.start(recording.heard);
    } catch (error) {
      const reason = messageOf(error);
      log(`transcription: start capture: ${reason}`);
      if (this.#isActive(recording)) {
        const { callId } = recording.state;
        this.#active = null;
        recording.sound.endDraft();
        recording.letSleep();
        await recording.sound.close();
        store.forget(callId);
        store.deleteDirSync(callId);
        this.#suppress(recording);
        changed();
      }
      refuse(isTranscriptionError(reason) ? reason : 'capture-failed');
    }
  }

  #watchTab(recording: ActiveRecording): void {
    const { now, tabTimeoutMs = BROWSER_AUDIO_TIMEOUT_MS } = this.#options;
    const interval = Math.min(Math.max(Math.floor(tabTimeoutMs / 4), 10), 1000);
    recording.watchdog = setInterval(() => {
      if (now() - recording.lastSoundAt < tabTimeoutMs) return;
      const seconds = Math.floor(tabTimeoutMs / 1000);
      this.#log(`no audio from the tab for ${seconds} s; the recording ends`);
      void this.#finish({ by: 'call' });
    }, interval).unref();
  }

  #notify(recording: ActiveRecording, { app }: DetectedCall): void {
    const { notifier, emit } = this.#options;
    const end = (discard: boolean) => () => {
      if (this.#isActive(recording)) void this.#finish({ by: 'user', discard });
    };
    const show = () =>
      notifier?.recordingStarted(app, {
        stop: end(false),
        discard: end(true),
        open: () => emit({ type: 'open', id: recording.state.callId }),
      });
    if (app.minHoldSeconds) recording.confirm = show;
    else show();
  }

  #confirm(): void {
    const confirm = this.#active?.confirm;
    if (this.#active) this.#active.confirm = null;
    confirm?.();
  }

  async #write(
    recording: ActiveRecording,
    channel: AudioChannel,
    pcm: Uint8Array,
  ): Promise<TranscriptionError | null> {
    if (!this.#isActive(recording) && !recording.isDraining) return null;
    const { notifier, emit, maxSeconds = MAX_RECORDING_SECONDS } = this.#options;
    const { state, sound } = recording;
    const failure = await sound.write(channel, pcm, state.kind === 'meeting');
    if (failure || sound.seconds < maxSeconds || !this.#isActive(recording)) return failure;
    this.#log('the recording reached its longest length; stopping');
    const hours = Math.round(maxSeconds / 360) / 10;
    notifier?.recordingLimit(hours, () => emit({ type: 'open', id: state.callId }));
    void this.#finish({ by: 'limit' });
    return null;
  }

  /** Undefined when its call is over. */
  async #processesOf({ call, heard }: ActiveRecording): Promise<HeardProcesses | undefined> {
    if (!call) return heard;
    const { capture, os } = this.#options;
    const processes = await capture.processes().catch(() => null);
    // The sound server may only be starting again.
    if (!processes) return heard;
    const pids = holdersOf(call, processes, os);
    return pids.length > 0 ? pids : undefined;
  }

  /** Its call isn't to be recorded again while it goes on. */
  #suppress({ call, otherCall }: ActiveRecording): void {
    const ended = call ?? otherCall;
    if (ended) this.#detector?.suppress(ended);
  }

  /** Never beyond the longest length: the clock may have jumped. */
  async #fillGap(recording: ActiveRecording): Promise<boolean> {
    const { now, maxSeconds = MAX_RECORDING_SECONDS } = this.#options;
    const seconds = Math.min((now() - recording.state.startedAt) / 1000, maxSeconds);
    return (await recording.sound.fillTo(seconds)) && this.#isActive(recording);
  }

  async #widen(target: RecordingTarget): Promise<void> {
    const recording = this.#active;
    if (!recording) return;
    const { store, log } = this.#options;
    await widenRecording(recording, target, {
      store,
      log,
      isOver: () => !this.#isActive(recording),
      fillGap: () => this.#fillGap(recording),
      refused: call => this.#detector?.suppress(call),
      lost: () => void this.#finish({ by: 'failed' }),
      changed: () => this.#tellRecording(recording),
    });
  }

  #finish(end: RecordingEnd): Promise<void> {
    const recording = this.#active;
    if (!recording) return Promise.resolve();
    this.#active = null;
    if (end.by !== 'call') this.#suppress(recording);
    const run = finishRecording(recording, end, this.#options)
      .catch(error => this.#log(`finish recording: ${messageOf(error)}`))
      .finally(() => this.#finishing.delete(run));
    this.#finishing.add(run);
    return run;
  }

  #tellRecording({ state }: ActiveRecording): void {
    this.#options.emit({ type: 'recording', recording: state });
    this.#options.changed();
  }

  #log(line: string): void {
    this.#options.log(`transcription: ${line}`);
  }
}

function refuse(reason: TranscriptionError): never {
  throw new Error(reason);
}
