import { type FormEvent, type KeyboardEvent, useId, useLayoutEffect, useRef } from 'react';
import { MESSAGE_TEXT_MAX } from '../../../src/domain/chats/message-limits.ts';
import { useHomeApp } from '../../app/app-context.tsx';
import type { Action } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { ComposerAttachments } from '../../composer/attachments/composer-attachments.tsx';
import { useDraft } from '../../composer/use-draft.ts';
import { Button } from '../../kit/button.tsx';
import '../../composer/composer-box.css';
import '../../composer/message-field.css';
import './defer-message-form.css';

interface DeferMessageFormProps {
  readonly draftKey: string;
  readonly action: Action;
}

/** Takes the place of the composer while the computer is away. */
export function DeferMessageForm({ draftKey, action }: DeferMessageFormProps) {
  const t = useT();
  const { drafts, peers } = useHomeApp();
  const { text, attachments, setText, removeAttachment } = useDraft(draftKey);
  const hintId = useId();
  const field = useRef<HTMLTextAreaElement>(null);
  const hasFiles = attachments.length > 0;

  // The computer may go away while the user writes in the composer.
  useLayoutEffect(() => {
    const end = field.current?.value.length ?? 0;
    field.current?.focus();
    field.current?.setSelectionRange(end, end);
  }, []);

  const submit = (event?: FormEvent) => {
    event?.preventDefault();
    const draft = drafts.get(draftKey);
    const message = draft.text.trim();
    if (message === '' || draft.attachments.length > 0) return;
    void action.run(async () => {
      const isKept = await peers.defer(message);
      // What the user has written since then stays.
      if (isKept && drafts.get(draftKey) === draft) drafts.set(draftKey, { text: '' });
    });
  };
  const submitByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    submit();
  };
  return (
    <form className="composer-box" onSubmit={submit}>
      <ComposerAttachments
        attachments={attachments}
        model={undefined}
        onRemove={removeAttachment}
      />
      {hasFiles && (
        <p id={hintId} className="defer-message-hint">
          {t('peers.deferred.attachments')}
        </p>
      )}
      <textarea
        ref={field}
        className="message-field"
        rows={2}
        maxLength={MESSAGE_TEXT_MAX}
        aria-label={t('peers.deferred.label')}
        aria-describedby={hasFiles ? hintId : undefined}
        placeholder={t('peers.deferred.placeholder')}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={submitByKey}
      />
      <div className="composer-box-bar">
        <div className="composer-box-side">
          <Button
            type="submit"
            variant="primary"
            icon="clock"
            busy={action.busy}
            disabled={text.trim() === '' || hasFiles}
          >
            {t('peers.deferred.send')}
          </Button>
        </div>
      </div>
    </form>
  );
}
