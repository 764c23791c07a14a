import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { transcriptionErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import { isTranscriptionError } from '../../../src/domain/calls/transcription-errors.ts';
import { portErrorCode } from '../../../src/domain/ports/port-errors.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import type { Saves } from './use-save-scheduler.ts';
import './save-status.css';

export function SaveStatus({ saves: { scheduler, state, error } }: { readonly saves: Saves }) {
  const t = useT();
  if (state !== 'error') {
    return (
      <span role="status" className="save-status">
        {state === 'saving' && t('transcription.saving')}
        {state === 'saved' && (
          <>
            <Icon name="check" size={14} /> {t('transcription.saved')}
          </>
        )}
      </span>
    );
  }
  const text = isTranscriptionError(portErrorCode(error))
    ? transcriptionErrorText(t, error)
    : errorMessageText(t, error);
  return (
    <span role="status" className="save-status is-failed" title={text}>
      {t('transcription.saveFailed')}
      <span className="sr-only">. {text}</span>
      <IconButton
        icon="refresh"
        size="xs"
        label={t('transcription.saveRetry')}
        onClick={() => void scheduler.retry()}
      />
    </span>
  );
}
