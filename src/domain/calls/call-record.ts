/** A recorded or imported call with its transcript, as it is stored and as the pages read it. */
import type { CallChapters, CallDigestState } from './call-digest.ts';
import type { CallSpeaker, TranscriptionStage, TranscriptSegment } from './transcript.ts';
import type { TranscriptionError } from './transcription-errors.ts';

/** What the calls of imported files name in place of an app. */
export const IMPORT_APP_ID = 'import';

export const CALL_STATUSES = ['recording', 'queued', 'transcribing', 'ready', 'failed'] as const;
export type CallStatus = (typeof CALL_STATUSES)[number];

export const TRANSCRIPTION_ENGINES = ['local', 'server'] as const;
/** This computer's models, or the speech-to-text of the router. */
export type TranscriptionEngine = (typeof TRANSCRIPTION_ENGINES)[number];

/** Where a call came from, if it wasn't recorded here. */
interface ImportSource {
  readonly kind: 'import';
  readonly fileName: string;
}

export interface CallRecord {
  readonly id: string;
  readonly title: string | null;
  readonly appId: string | null;
  readonly appName: string | null;
  /** Milliseconds since the epoch. */
  readonly startedAt: number;
  /** Whole seconds; 0 while it is recorded. */
  readonly durationSec: number;
  readonly status: CallStatus;
  /** The share that is transcribed. */
  readonly progress: number | null;
  readonly stage: TranscriptionStage | null;
  readonly error: TranscriptionError | null;
  readonly speakerCount: number;
  readonly language: string | null;
  readonly snippet: string | null;
  readonly engine: TranscriptionEngine;
  readonly archived?: boolean;
  /** Only the microphone was recorded. */
  readonly kind?: 'meeting' | undefined;
  readonly speakers: readonly CallSpeaker[];
  readonly segments: readonly TranscriptSegment[];
  readonly digest?: CallDigestState;
  readonly chapters?: CallChapters;
  readonly source?: ImportSource;
  /** The user named the call. */
  readonly titleEdited: boolean;
  /** Absent: the audio is as it was recorded. */
  readonly audio?: 'opus' | 'expired';
  /** Milliseconds since the epoch. */
  readonly updatedAt: number;
}

type CallBeginning = Pick<
  CallRecord,
  'id' | 'title' | 'appId' | 'appName' | 'startedAt' | 'durationSec' | 'status' | 'engine'
> &
  Pick<Partial<CallRecord>, 'kind' | 'source'>;

/** A call of which nothing is transcribed yet. */
export function newCallRecord(beginning: CallBeginning): CallRecord {
  return {
    ...beginning,
    progress: null,
    stage: null,
    error: null,
    speakerCount: 0,
    language: null,
    snippet: null,
    speakers: [],
    segments: [],
    titleEdited: false,
    updatedAt: beginning.startedAt,
  };
}
