import { type FormEvent, type KeyboardEvent, useState } from 'react';
import { useHomeApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { isSubmitKey } from '../../kit/submit-key.ts';
import { TextArea } from '../../kit/text-area.tsx';
import './new-peer-task-form.css';

interface NewPeerTaskFormProps {
  readonly deviceId: string;
  /** The chat whose folders and access the new task has too. */
  readonly likeChatId: string;
  /** Its name. */
  readonly computer: string;
}

/** Begins a task on another computer; the text stays until that has certainly happened. */
export function NewPeerTaskForm({ deviceId, likeChatId, computer }: NewPeerTaskFormProps) {
  const t = useT();
  const { peers, toasts } = useHomeApp();
  const [text, setText] = useState('');
  const starting = useAction({ exclusive: true, onError: error => toasts.toast(error, 'error') });
  const submit = (event?: FormEvent) => {
    event?.preventDefault();
    const message = text.trim();
    if (message === '') return;
    void starting.run(
      () => peers.createChat(deviceId, likeChatId, message),
      outcome => outcome?.state === 'done' && setText(''),
    );
  };
  const submitByKey = (event: KeyboardEvent) => {
    if (!isSubmitKey(event)) return;
    event.preventDefault();
    submit();
  };
  return (
    <form className="new-peer-task" onSubmit={submit}>
      <TextArea
        label={t('peers.newTask.title', { name: computer })}
        placeholder={t('peers.newTask.placeholder')}
        rows={3}
        disabled={starting.busy}
        value={text}
        onChange={({ target }) => setText(target.value)}
        onKeyDown={submitByKey}
      />
      <div className="new-peer-task-foot">
        <span>{t('peers.newTask.hint')}</span>
        <Button
          type="submit"
          variant="primary"
          icon="arrowUp"
          busy={starting.busy}
          disabled={text.trim() === ''}
        >
          {t('peers.newTask.start')}
        </Button>
      </div>
    </form>
  );
}
