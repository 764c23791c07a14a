/** What a window knows of the calls of the computer that it shows. */
import type { CallRecord } from '../../domain/calls/call-record.ts';
import type { CallSearchEntry } from '../../domain/calls/call-search.ts';
import type { AudioChannel, LiveSegment } from '../../domain/calls/recording.ts';
import type { TranscriptionSnapshot } from '../../domain/calls/transcription-state.ts';

export interface CallsState {
  /** Null until it could be read for the first time. */
  readonly transcription: TranscriptionSnapshot | null;
  readonly transcriptionLoadError: Exclude<ReadFailure, 'missing'> | null;
  /** The call that is open, or was open last. */
  readonly transcriptionCall: CallRecord | null;
  readonly transcriptionCallError: CallReadError | null;
  readonly transcriptionLevels: RecordingLevels | null;
  readonly transcriptionLive: LiveDraft | null;
  /** The phrase that the call's page shall bring into view. */
  readonly transcriptionFocus: PhraseFocus | null;
  readonly callSearch: CallSearch | null;
  readonly callImport: CallImportProgress | null;
}

/** Upgrade: the computer's application is too old to answer. */
export type ReadFailure = 'missing' | 'upgrade' | 'retry';

interface CallReadError {
  readonly id: string;
  readonly kind: ReadFailure;
}

/** How loud both sides are, from 0 to 1. */
type RecordingLevels = Readonly<Record<AudioChannel, number>>;

/** What was heard so far in the recording under way, the oldest phrase first. */
export interface LiveDraft {
  readonly callId: string;
  readonly segments: readonly LiveSegment[];
}

/** The same phrase can be asked for again. */
interface PhraseFocus {
  readonly callId: string;
  readonly segmentId: string;
  readonly seq: number;
}

interface CallSearch {
  readonly query: string;
  readonly status: 'searching' | 'failed' | 'done';
  /** While it searches those of the search before. */
  readonly results: readonly CallSearchEntry[];
}

export interface CallImportProgress {
  /** Of the file. */
  readonly name: string;
  readonly phase: 'reading' | 'sending';
  /** From 0 to 1. */
  readonly progress: number;
  /** Which file of how many, from 1. */
  readonly index: number;
  readonly count: number;
}

export const INITIAL_CALLS_STATE = Object.freeze<CallsState>({
  transcription: null,
  transcriptionLoadError: null,
  transcriptionCall: null,
  transcriptionCallError: null,
  transcriptionLevels: null,
  transcriptionLive: null,
  transcriptionFocus: null,
  callSearch: null,
  callImport: null,
});
