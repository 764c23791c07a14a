import type { TranscriptionSnapshot } from '../../domain/calls/transcription-state.ts';

/** The user wants calls transcribed here, where that can't be done. */
export function localTranscriptionUnavailable(
  snapshot: Pick<TranscriptionSnapshot, 'engine' | 'models'> | null,
): boolean {
  return snapshot?.engine === 'local' && snapshot.models.status === 'unavailable';
}
