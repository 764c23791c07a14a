import type { DigestChoice } from '../../calls/call-digest.ts';
import type { CallExportFormat } from '../../calls/call-exports.ts';
import type { ImportFileInfo } from '../../calls/call-imports.ts';
import type { CallRecord, TranscriptionEngine } from '../../calls/call-record.ts';
import type { CallSearchEntry } from '../../calls/call-search.ts';
import type { CallSummary } from '../../calls/call-summary.ts';
import type { HardwareVerdict } from '../../calls/local-engine.ts';
import type {
  AudioChannel,
  CapturePermission,
  CapturePermissions,
  RecordingOrigin,
  RecordingRequest,
  RecordingState,
} from '../../calls/recording.ts';
import type { TranscriptSegment } from '../../calls/transcript.ts';
import type { RetentionDays, TranscriptionSnapshot } from '../../calls/transcription-state.ts';

/** Audio is 16-bit mono of 16,000 samples a second. A refusal's message is a `TranscriptionError`. */
export interface TranscriptionContract {
  /** With permissions and hardware as they are now. */
  state(): TranscriptionSnapshot;
  setEngine(engine: TranscriptionEngine): void;
  /** From now on calls are recorded by themselves. */
  completeSetup(): void;
  /** Begins or resumes the download, and doesn't wait for it. */
  installModels(): void;
  pauseModels(): void;
  measureHardware(): HardwareVerdict | null;
  requestPermission(permission: CapturePermission): CapturePermissions;
  startRecording(source: RecordingOrigin, kind?: RecordingRequest): RecordingState;
  /** A recording of the microphone takes what the computer plays as well. */
  includeSystemAudio(): RecordingState;
  /** Ends once the audio that is too old now is gone. */
  setRetention(days: RetentionDays): void;
  /** Only for the tab that started the recording. */
  appendAudio(callId: string, channel: AudioChannel, pcm: Uint8Array): void;
  stopRecording(discard: boolean): void;
  call(callId: string): CallRecord;
  /** Without any words the call has no title. */
  rename(callId: string, title: string): void;
  /** The words that stay keep their times. */
  updateSegment(callId: string, segmentId: string, text: string): TranscriptSegment;
  /** Without any words the speaker goes by the default name. */
  renameSpeaker(callId: string, speakerId: string, name: string): void;
  remove(callId: string): void;
  archive(callId: string, archived: boolean): void;
  /** A failed call is transcribed again. */
  retry(callId: string): void;
  /** Without a choice by the default model. Doesn't wait for the summary. */
  summarize(callId: string, choice?: DigestChoice): void;
  /** The address at which the window plays the call. */
  audioUrl(callId: string): string;
  /** Asks where to copy the sound. Gives the file's name; null when the user cancelled. */
  saveAudio(callId: string, name: string): string | null;
  /** The best first. Every word has to be in the call; words are compared by their beginning. */
  search(query: string, options: { readonly archived: boolean }): readonly CallSearchEntry[];
  /** Asks where to save it. Gives the file's name; null when the user cancelled. */
  exportCall(callId: string, format: CallExportFormat, timeZone?: string | null): string | null;
  /** Gives the import's id. Only the same window can go on with it. */
  importStart(file: ImportFileInfo): string;
  importAppend(importId: string, pcm: Uint8Array): void;
  importFinish(importId: string): CallSummary;
  importCancel(importId: string): void;
}
