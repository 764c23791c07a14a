/** One message that waits, with what can be done to it by pointer and by keys. */
import type { ComponentProps, KeyboardEvent, MouseEvent } from 'react';
import type { QueuedMessage } from '../../../src/domain/chats/message-queue.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Spinner } from '../../kit/spinner.tsx';
import './queued-message-row.css';

interface QueuedMessageRowProps extends ComponentProps<'li'> {
  readonly item: QueuedMessage;
  readonly number: number;
  /** Sending the message now stops a turn. */
  readonly running: boolean;
  readonly editable: boolean;
  readonly onSendNow: () => void;
  readonly onEdit: () => void;
  readonly onRemove: () => void;
  readonly onMove: (places: 1 | -1) => void;
}

export function QueuedMessageRow({
  item,
  number,
  running,
  editable,
  onSendNow,
  onEdit,
  onRemove,
  onMove,
  className,
  ...rest
}: QueuedMessageRowProps) {
  const t = useT();
  const { attachments } = item;
  const shown = shownText(item);

  function onKeyDown(event: KeyboardEvent) {
    if (event.target !== event.currentTarget) return;
    if (event.altKey && event.key === 'ArrowUp') onMove(-1);
    else if (event.altKey && event.key === 'ArrowDown') onMove(1);
    else if (event.key === 'Enter' || event.key === 'F2') onEdit();
    // The focus goes on to the next row: a key that is held would empty the queue.
    else if (event.key === 'Delete' && !event.repeat) onRemove();
    else return;
    event.preventDefault();
  }

  return (
    <li
      {...rest}
      className={classNames('queue-row', className)}
      title={t('queue.move')}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the row itself is moved, edited and removed by keys
      tabIndex={0}
      onKeyDown={onKeyDown}
    >
      <span className="queue-row-handle">
        <span className="queue-row-number">{number}</span>
        <Icon name="grip" size={14} />
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a short cut to the row's edit button */}
      <span className="queue-row-text" title={shown} onDoubleClick={onEdit}>
        {shown}
      </span>
      {attachments.length > 0 && (
        <span
          className="queue-row-attachments"
          title={t('queue.attachments', { count: attachments.length })}
        >
          <Icon name="paperclip" size={12} />
          {attachments.length}
        </span>
      )}
      <span className="queue-row-actions">
        <Button
          variant="ghost"
          size="sm"
          icon={running ? 'zap' : 'arrowUp'}
          title={t(running ? 'queue.nowHint' : 'queue.send')}
          onClick={firstClick(onSendNow)}
        >
          {t(running ? 'queue.now' : 'queue.send')}
        </Button>
        <IconButton
          icon="pencil"
          size="xs"
          label={t('queue.edit')}
          disabled={!editable}
          onClick={onEdit}
        />
        <IconButton icon="x" size="xs" label={t('queue.remove')} onClick={firstClick(onRemove)} />
      </span>
    </li>
  );
}

/** A message whose turn has come: nothing can be done to it any more. */
export function LeavingMessageRow({ item }: { readonly item: QueuedMessage }) {
  return (
    <div className="queue-row is-leaving">
      <span className="queue-row-handle">
        <Spinner size={12} />
      </span>
      <span className="queue-row-text">{shownText(item)}</span>
    </div>
  );
}

function shownText({ text, attachments }: QueuedMessage): string {
  return text.trim() === '' ? attachments.map(({ name }) => name).join(', ') : text;
}

/** The next row moves under the pointer: the second half of a double click isn't meant for it. */
function firstClick(action: () => void): (event: MouseEvent) => void {
  return ({ detail }) => {
    if (detail <= 1) action();
  };
}
