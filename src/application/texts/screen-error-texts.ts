/** Failures that some screens put in words of their own. */

import { isTranscriptionError } from '../../domain/calls/transcription-errors.ts';
import { CHAT_START_MIN_HOST } from '../../domain/computers/remote-control.ts';
import { ownValue } from '../../shared/unknown-values.ts';
import { parseCodedError } from './coded-error.ts';
import { errorMessageText } from './error-texts.ts';
import { hasTextKey, type TextKey, type Translator } from './translator.ts';

const REMOTE_BROWSER_ERROR_KEYS = {
  'remote-browser-stale-view': 'remote.browser.stale',
  'remote-browser-busy': 'remote.browser.busy',
  'remote-browser-capacity': 'remote.browser.capacity',
  'remote-browser-outcome-unknown': 'remote.browser.unknown',
  'remote-browser-url-invalid': 'remote.browser.invalidAddress',
} as const;

const APPROVAL_CODE_ERROR_KEYS = {
  'approval-code-locked': 'peers.code.locked',
  'approval-code-invalid': 'peers.code.invalid',
  'approval-code-required': 'peers.error.remote-control-code-required',
  'approval-code-once-only': 'peers.code.onceOnly',
} as const;

/** Somebody else has changed the scheduled task in the meantime. */
const REVISION_CONFLICT_CODES: ReadonlySet<string> = new Set([
  'revision-conflict',
  'job-revision-conflict',
  'job-running-or-revision-conflict',
  'handoff-revision-conflict',
  'schedule-handoff-revision-conflict',
  'schedule-revision-conflict',
]);

const TRANSFER_CONFLICT_KINDS = [
  'result-path-case-collision',
  'executable-local-and-remote-conflict',
  'overlapping-local-and-remote-changes',
  'binary-local-and-remote-changes',
  'local-create-delete-or-rename-conflict',
] as const;

export function remoteBrowserErrorText(t: Translator, error: unknown): string {
  const { code } = parseCodedError(error);
  return t(ownValue(REMOTE_BROWSER_ERROR_KEYS, code) ?? 'remote.browser.unavailable');
}

/** For what another computer of the user's was asked to do. */
export function peerErrorText(t: Translator, error: unknown): string {
  const { code } = parseCodedError(error);
  if (code === 'host-chat-start-upgrade-required') {
    return t('error.hostChatStartUpgrade', { version: CHAT_START_MIN_HOST });
  }
  const key = `peers.error.${code}`;
  return t(hasTextKey(key) ? key : 'peers.error.generic');
}

export function approvalCodeErrorText(t: Translator, error: unknown): string {
  const key = ownValue(APPROVAL_CODE_ERROR_KEYS, parseCodedError(error).code);
  return key ? t(key) : peerErrorText(t, error);
}

export function scheduleErrorText(t: Translator, error: unknown): string {
  return REVISION_CONFLICT_CODES.has(parseCodedError(error).code)
    ? t('scheduled.unified.changed')
    : errorMessageText(t, error);
}

export function transcriptionErrorKey(code: string, fallback: TextKey): TextKey {
  return isTranscriptionError(code) ? `transcription.error.${code}` : fallback;
}

export function transcriptionErrorText(t: Translator, error: unknown): string {
  return t(transcriptionErrorKey(parseCodedError(error).code, 'transcription.error.failed'));
}

/** Why a call has no summary: the model has failures of its own. */
export function summaryErrorKey(code: string): TextKey {
  const key = `transcription.summary.error.${code}`;
  return hasTextKey(key) ? key : transcriptionErrorKey(code, 'transcription.summary.error.failed');
}

export function transferConflictKey(kind: string): TextKey {
  const known = TRANSFER_CONFLICT_KINDS.find(one => one === kind);
  return `remote.transfer.reason.${known ?? 'other'}`;
}
