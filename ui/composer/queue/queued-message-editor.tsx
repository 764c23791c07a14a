/** Stands in the place of a queued message while its text is changed. */
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import type { QueuedMessage } from '../../../src/domain/chats/message-queue.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import '../../kit/field.css';
import './queued-message-editor.css';

interface QueuedMessageEditorProps {
  readonly item: QueuedMessage;
  readonly number: number;
  readonly busy: boolean;
  /** Without a text the edit is given up. */
  readonly onFinish: (text?: string) => void;
}

export function QueuedMessageEditor({ item, number, busy, onFinish }: QueuedMessageEditorProps) {
  const t = useT();
  const field = useRef<HTMLTextAreaElement>(null);
  const [text, setText] = useState(item.text);
  const savable = text.trim() !== '' || item.attachments.length > 0;

  useEffect(() => {
    const end = field.current?.value.length ?? 0;
    field.current?.focus();
    field.current?.setSelectionRange(end, end);
  }, []);

  function onKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      event.stopPropagation();
      onFinish();
    } else if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      if (savable) onFinish(text);
    }
  }

  return (
    <li className="queue-editor">
      <span className="queue-editor-number">{number}</span>
      <textarea
        ref={field}
        className="input queue-editor-field"
        aria-label={t('queue.edit')}
        rows={1}
        value={text}
        // So that the browser undoes more than a letter, as in the message field.
        defaultValue=""
        // Not disabled: it would lose the focus, which it needs again when saving fails.
        readOnly={busy}
        onChange={event => setText(event.target.value)}
        onKeyDown={onKeyDown}
      />
      <div className="queue-editor-foot">
        <span className="queue-editor-hint">{t('queue.editHint')}</span>
        <Button variant="ghost" size="sm" disabled={busy} onClick={() => onFinish()}>
          {t('common.cancel')}
        </Button>
        <Button
          variant="primary"
          size="sm"
          busy={busy}
          disabled={!savable}
          onClick={() => onFinish(text)}
        >
          {t('common.save')}
        </Button>
      </div>
    </li>
  );
}
