/** Who said what and when in a call. */

export const TRANSCRIPTION_STAGES = [
  'prepare',
  'speech',
  'speakers',
  'language',
  'recognize',
  'title',
] as const;
/** Where a transcription is at. */
export type TranscriptionStage = (typeof TRANSCRIPTION_STAGES)[number];

/** Times are seconds from the start of the recording. */
export interface TranscriptWord {
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

/** One phrase of one speaker. */
export interface TranscriptSegment {
  /** "seg-" and a number, from 1 in the order of the transcript. */
  readonly id: string;
  readonly speaker: string;
  readonly start: number;
  readonly end: number;
  readonly text: string;
  readonly words: readonly TranscriptWord[];
  readonly language?: string | null;
}

export interface CallSpeaker {
  /** "me", "s" and a number on the other side, "r" and a number in the user's room. */
  readonly id: string;
  /** Null until the user names the speaker. */
  readonly name: string | null;
}

/** What every way of transcribing gives. */
export interface TranscriptResult {
  /** In the order in which they begin. */
  readonly segments: readonly TranscriptSegment[];
  /** The user first, then the others in the room, then the other side. */
  readonly speakers: readonly CallSpeaker[];
  readonly language: string | null;
  readonly durationSec: number;
}

/** The index of the last item that has begun by then; they are in the order of their starts. */
export function lastStarted(items: readonly { readonly start: number }[], time: number): number {
  let from = 0;
  let to = items.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    if ((items[middle]?.start ?? 0) <= time) from = middle + 1;
    else to = middle;
  }
  return from - 1;
}
