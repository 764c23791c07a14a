/** Asks before a call is deleted, and tells there when that went wrong. */
import { type ReactNode, useState } from 'react';
import type { AppState } from '../../../src/application/app/app-state.ts';
import { callTitle } from '../../../src/application/calls/call-texts.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { transcriptionErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { isTranscriptionError } from '../../../src/domain/calls/transcription-errors.ts';
import { isOutcomeUnknown, portErrorCode } from '../../../src/domain/ports/port-errors.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';
import './remove-call-dialog.css';

interface AskedCall {
  readonly id: string;
  readonly archived?: boolean;
}

interface Failure {
  readonly cause: unknown;
  /** The call may be gone all the same: what was read anew tells. */
  readonly isUnclear: boolean;
}

export function useRemoveCallDialog(): {
  ask(call: AskedCall | null): void;
  readonly dialog: ReactNode;
} {
  const t = useT();
  const { transcription } = useApp();
  const [asked, setAsked] = useState<AskedCall | null>(null);
  const [failure, setFailure] = useState<Failure | null>(null);
  const removal = useAction({ exclusive: true });
  const call = useStore(state => asked && askedCall(state, asked));

  const ask = (next: AskedCall | null) => {
    setAsked(next);
    setFailure(null);
    removal.setError(null);
  };
  const remove = async (id: string) => {
    setFailure(null);
    let failed: Failure | null = null;
    const removeIt = async () => {
      const removed = await transcription.removeCall(id, cause => {
        failed = { cause, isUnclear: isUnclear(cause) };
      });
      if (failed?.isUnclear) await transcription.load();
      return removed;
    };
    await removal.run(removeIt, removed => (removed ? ask(null) : setFailure(failed)));
  };

  const dialog = call && (
    <ConfirmDialog
      open
      title={t('transcription.removeTitle')}
      confirmLabel={t('transcription.remove')}
      confirmIcon="trash"
      busy={removal.busy}
      disabled={failure?.isUnclear === true}
      onConfirm={() => void remove(call.id)}
      onCancel={() => ask(null)}
    >
      <p>{t('transcription.removeText', { title: callTitle(t, call) })}</p>
      {failure && (
        <p role="alert" className="remove-call-error">
          {isTranscriptionError(portErrorCode(failure.cause))
            ? transcriptionErrorText(t, failure.cause)
            : errorMessageText(t, failure.cause)}
        </p>
      )}
    </ConfirmDialog>
  );
  return { ask, dialog };
}

/** As it is by now; nothing once it is gone or has moved to or from the archive. */
function askedCall(
  { transcription, transcriptionCall }: AppState,
  { id, archived = false }: AskedCall,
) {
  if (transcriptionCall?.id === id && (!transcription || transcription.recording?.callId === id)) {
    return transcriptionCall;
  }
  const row = transcription?.calls.find(call => call.id === id);
  return row && (row.archived ?? false) === archived ? row : null;
}

function isUnclear(cause: unknown): boolean {
  return isOutcomeUnknown(cause) || portErrorCode(cause) === 'unknown-call';
}
