import type { Toast } from '../../src/application/app/ui-state.ts';
import { errorMessageText } from '../../src/application/texts/error-texts.ts';
import {
  hasTextKey,
  type TextParams,
  type Translator,
} from '../../src/application/texts/translator.ts';
import { VerdalError } from '../../src/domain/ports/port-errors.ts';

/** What a notice of the store says in the user's language. */
export function toastText(t: Translator, toast: Toast): string {
  const { key, params, text, reported, errorCode } = toast;
  if (key !== undefined && hasTextKey(key)) return t(key, withReadableError(t, params));
  if (!reported) return text;
  return errorMessageText(t, errorCode === undefined ? text : new VerdalError(errorCode, text));
}

/** Then somebody wants to copy it, which takes longer than to read it. */
export function holdsCommand(text: string): boolean {
  return /\bsudo \S/.test(text);
}

function withReadableError(t: Translator, params: TextParams | undefined): TextParams | undefined {
  const error = params?.error;
  return typeof error === 'string' ? { ...params, error: errorMessageText(t, error) } : params;
}
