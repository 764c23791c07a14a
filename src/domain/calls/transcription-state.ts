/** What the pages know about recording and transcription, and what they are told of it. */
import type { TranscriptionEngine } from './call-record.ts';
import type { CallSummary } from './call-summary.ts';
import type { HardwareVerdict, ModelsState } from './local-engine.ts';
import type { CapturePermissions, LiveSegment, RecordingState } from './recording.ts';

export const RETENTION_DAYS = [7, 30, 90] as const;
export const DEFAULT_RETENTION_DAYS = 30;
/** For how long the audio stays after its call; null: for ever. */
export type RetentionDays = (typeof RETENTION_DAYS)[number] | null;

/** What the user chose for all calls. */
export interface SectionState {
  readonly setupDone: boolean;
  readonly engine: TranscriptionEngine;
  /** Seconds that this computer works for each second of audio; null until measured. */
  readonly rtf: number | null;
  readonly retentionDays: RetentionDays;
}

/** The speech-to-text that the router has on offer. */
export interface TranscriptionOffer {
  readonly modelId: string;
  readonly pricePerMinute: number | null;
  /** The model tells speakers apart. */
  readonly diarization: boolean;
}

export interface TranscriptionSnapshot extends Omit<SectionState, 'rtf'> {
  readonly server: TranscriptionOffer | null;
  readonly models: ModelsState;
  readonly hardware: HardwareVerdict | null;
  readonly permissions: CapturePermissions;
  readonly recording: RecordingState | null;
  /** Only while the recording shows phrases. */
  readonly liveSegments?: readonly LiveSegment[];
  /** The newest first. */
  readonly calls: readonly CallSummary[];
}

export type TranscriptionEvent =
  | { readonly type: 'state'; readonly snapshot: TranscriptionSnapshot }
  /** The progress of a download. */
  | { readonly type: 'models'; readonly models: ModelsState }
  | { readonly type: 'call'; readonly call: CallSummary }
  | { readonly type: 'removed'; readonly id: string }
  | { readonly type: 'recording'; readonly recording: RecordingState | null }
  /** How loud both sides are, from 0 to 1. */
  | { readonly type: 'level'; readonly me: number; readonly them: number }
  | { readonly type: 'live'; readonly callId: string; readonly segment: LiveSegment }
  /** A notification was clicked: the call is to be shown. */
  | { readonly type: 'open'; readonly id: string };
