import { isTranscriptionError } from '../../domain/calls/transcription-errors.ts';
import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { Toasts } from '../app/toasts.ts';

/** Failures of recording and transcription have words of their own. */
export function reportTranscriptionError(
  toasts: Pick<Toasts, 'toastKey' | 'report'>,
  error: unknown,
): void {
  const code = portErrorCode(error);
  if (isTranscriptionError(code)) toasts.toastKey(`transcription.error.${code}`, 'error');
  else toasts.report(error);
}
