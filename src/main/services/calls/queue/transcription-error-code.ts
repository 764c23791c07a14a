import {
  isTranscriptionError,
  type TranscriptionError,
} from '../../../../domain/calls/transcription-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { RouterError } from '../../router/router-error.ts';

/** What the user is told of a transcription that failed. */
export function transcriptionErrorCodeOf(error: unknown): TranscriptionError {
  const message = messageOf(error);
  if (isTranscriptionError(message)) return message;
  if (!(error instanceof RouterError)) return 'failed';
  if (error.status === 402) return 'server-balance';
  if (error.status === 413) return 'remote-too-large';
  if (error.kind === 'unauthenticated') return 'server-auth';
  return error.kind === 'offline' ? 'server-offline' : 'server-failed';
}
