/** The phrases that are heard while a recording runs. */
import type { LiveSegment } from '../../domain/calls/recording.ts';
import type { TranscriptionSnapshot } from '../../domain/calls/transcription-state.ts';
import type { LiveDraft } from './calls-state.ts';

const PHRASES_MAX = 200;

/** The first phrase of another recording begins a new draft. */
export function withPhrase(
  draft: LiveDraft | null,
  callId: string,
  phrase: LiveSegment,
): LiveDraft {
  const before = draft?.callId === callId ? draft.segments : [];
  return { callId, segments: [...before, phrase].slice(-PHRASES_MAX) };
}

/** What the window has heard itself stays, unless the snapshot knows more. */
export function draftOfSnapshot(
  draft: LiveDraft | null,
  { recording, liveSegments }: TranscriptionSnapshot,
): LiveDraft | null {
  if (!recording || !liveSegments) return draft;
  const { callId } = recording;
  if (draft?.callId === callId && draft.segments.length >= liveSegments.length) return draft;
  return { callId, segments: liveSegments.slice(-PHRASES_MAX) };
}
