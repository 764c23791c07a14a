import { errorMessageText, freeQuotaCode } from '../../../src/application/texts/error-texts.ts';
import type { AssistantMessage } from '../../../src/domain/chats/chat-records.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { FreeQuotaError } from '../parts/free-quota-error.tsx';
import './answer-end.css';

interface AnswerEndProps {
  readonly chatId: string;
  readonly message: AssistantMessage;
}

/** Why an answer ended before it was finished. */
export function AnswerEnd({ chatId, message }: AnswerEndProps) {
  const t = useT();
  const { status, error, interrupted, modelId } = message;
  if (status === 'stopped') return <StoppedNote />;
  if (status !== 'error') return null;
  const quota = interrupted || error === null ? null : freeQuotaCode(error);
  if (quota) {
    return (
      <div className="journal-block">
        <FreeQuotaError chatId={chatId} modelId={modelId} resetsAt={quota.resetsAt} />
      </div>
    );
  }
  return (
    <div className="answer-end is-failed" role="alert">
      <Icon name="alertCircle" size={14} />
      {interrupted ? (
        // The hint goes on where the title ends, in small letters.
        <p>
          <strong>{t('chat.interruptedTitle')}</strong> — {t('chat.interruptedHint')}
        </p>
      ) : (
        <div>
          <strong>{t('chat.errorTitle')}</strong>
          {error && <p className="selectable">{errorMessageText(t, error)}</p>}
        </div>
      )}
    </div>
  );
}

export function StoppedNote() {
  const t = useT();
  return (
    <p className="answer-end">
      <Icon name="stop" size={14} />
      {t('chat.stopped')}
    </p>
  );
}
