/** What the transcription service is made of. Each part is built by its own function. */
import type { DigestChoice, ReadyDigest } from '../../../../domain/calls/call-digest.ts';
import type { CallRecord, TranscriptionEngine } from '../../../../domain/calls/call-record.ts';
import type { HardwareVerdict, ModelsState } from '../../../../domain/calls/local-engine.ts';
import type {
  AudioChannel,
  CapturePermission,
  CapturePermissions,
  LiveSegment,
  RecordingOrigin,
  RecordingRequest,
  RecordingState,
} from '../../../../domain/calls/recording.ts';
import type { TranscriptResult, TranscriptSegment } from '../../../../domain/calls/transcript.ts';
import type { TranscriptionEvent } from '../../../../domain/calls/transcription-state.ts';
import type { CallCodec } from '../library/call-audio-store.ts';
import type { RecordingArchive } from '../library/recording-archive.ts';
import type { CallStore } from '../store/call-store.ts';
import type { OnStage } from '../worker/worker-protocol.ts';

export interface PartOptions {
  readonly store: CallStore;
  readonly log: (line: string) => void;
  readonly now: () => number;
  /** Whether the service has begun to close. */
  readonly closing: () => boolean;
}

export interface RecordingOptions extends PartOptions {
  /** Whether phrases can be shown while it records. */
  readonly liveMode: (source: RecordingOrigin) => 'text' | 'levels';
  /** The folder of the speech models. */
  readonly modelsRoot: () => string;
  /** Whether calls may be recorded by themselves now. */
  readonly detecting: () => boolean;
  readonly emit: (event: TranscriptionEvent) => void;
  /** The recording or the list of calls is not what it was. */
  readonly changed: () => void;
  /** A recording became a call that can be transcribed. */
  readonly ended: () => void;
}

export interface CallRecording {
  /** Looks out for calls from now on. */
  start(): void;
  startRecording(
    source: RecordingOrigin,
    caller: string | null,
    kind: RecordingRequest,
  ): Promise<RecordingState>;
  includeSystemAudio(): Promise<RecordingState>;
  appendAudio(
    callId: string,
    channel: AudioChannel,
    pcm: Uint8Array,
    caller: string | null,
  ): Promise<void>;
  stop(discard: boolean): Promise<void>;
  callerGone(caller: string): void;
  /** Null until its capture runs. */
  shown(): RecordingState | null;
  /** The call of a recording that isn't shown yet. */
  hiddenCall(): string | null;
  /** The phrases of the recording that is shown; null where it has none. */
  live(): readonly LiveSegment[] | null;
  isRecording(callId: string): boolean;
  dispose(): Promise<void>;
}

export interface QueueOptions extends PartOptions {
  readonly archive: RecordingArchive;
  readonly summaries: CallSummaries;
}

export interface CallQueue {
  /** The engine that can transcribe now. */
  ready(): TranscriptionEngine | null;
  /** The id of the call that is being transcribed. */
  current(): string | null;
  /** The call goes: nobody waits for its transcript any more. */
  cancel(callId: string): void;
  /** A failed call will be tried anew. */
  again(callId: string): void;
  abort(): void;
  /** Transcribes what waits. Does nothing while that is under way. */
  pump(): Promise<void>;
}

export interface CallSummaries {
  /** Whether there is enough to sum up. */
  shouldDigest(segments: readonly TranscriptSegment[]): boolean;
  /** Asks for the summary of a call that was transcribed, given as it was before. */
  afterTranscription(call: CallRecord): void;
  run(callId: string, previous: ReadyDigest | null, choice: DigestChoice | null): void;
  busy(callId: string): boolean;
  /** Throws away what is still to come for the call. */
  drop(callId: string): void;
  clear(): void;
}

export interface SpeechModels {
  state(): ModelsState;
  root(): string;
  usable(): boolean;
  /** The files are there and were never checked. */
  needsCheck(): boolean;
  /** A transcription found them damaged: they aren't used again before the next install. */
  distrust(): void;
  /** Ends with the download, and never fails. */
  install(): Promise<void>;
  pause(): void;
  dispose(): void;
}

/** What transcribes where the user has chosen "local": this computer, or a service in its place. */
export interface LocalSpeech {
  transcribe(
    job: {
      readonly id: string;
      readonly file: string;
      readonly models: string;
      readonly threads: number;
    },
    onStage: OnStage,
    signal: AbortSignal,
  ): Promise<TranscriptResult>;
  again?(callId: string): void;
  forget?(callId: string): void;
}

/** Works in a process of its own. */
export interface SpeechWorker extends CallCodec {
  /** Gives the seconds of work for each second of audio. */
  measure(job: {
    readonly id: string;
    readonly models: string;
    readonly threads: number;
  }): Promise<number>;
  dispose(): void;
}

/** How this computer's sound is reached, as far as the service has to know. */
export interface CaptureAccess {
  permissions(): Promise<CapturePermissions>;
  request(permission: CapturePermission): Promise<CapturePermissions>;
  dispose(): unknown;
}

/** The strength of this computer, judged with its measured speed. */
export type HardwareJudge = (rtf: number | null) => HardwareVerdict;
