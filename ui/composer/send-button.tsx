/** The last button of the composer: it sends, or stops the turn while there is nothing to send. */
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import './send-button.css';

interface SendButtonProps {
  readonly running: boolean;
  readonly disabled: boolean;
  /** Why nothing can be sent. */
  readonly blockedMessage: string | null;
  readonly onSend: () => void;
}

export function SendButton({ running, disabled, blockedMessage, onSend }: SendButtonProps) {
  const t = useT();
  const hint = running
    ? t('composer.sendQueuedHint', { now: t('shortcuts.sendQueuedNow') })
    : `${t('composer.send')} (Enter)`;
  return (
    <button
      type="button"
      className="send-button"
      aria-label={t(running ? 'composer.sendQueued' : 'composer.send')}
      title={blockedMessage ?? hint}
      disabled={disabled}
      onClick={onSend}
    >
      <Icon name="arrowUp" size={18} strokeWidth={2.25} />
    </button>
  );
}

export function StopButton({ onStop }: { readonly onStop: () => void }) {
  const t = useT();
  return (
    <button
      type="button"
      className="send-button is-stop"
      aria-label={t('composer.stop')}
      title={t('composer.stop')}
      // It appears where "send" has just been: a double click on that must not stop the turn.
      onClick={event => event.detail <= 1 && onStop()}
      onMouseDown={event => event.preventDefault()}
    >
      <Icon name="square" size={14} fill="currentColor" />
    </button>
  );
}
