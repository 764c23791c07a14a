/** Stands in the place of a call's row while the user names it. */
import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import { callTitle } from '../../../src/application/calls/call-texts.ts';
import { transcriptionErrorText } from '../../../src/application/texts/screen-error-texts.ts';
import type { CallSummary } from '../../../src/domain/calls/call-summary.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import './rename-call-form.css';

interface RenameCallFormProps {
  readonly call: CallSummary;
  readonly onDone: () => void;
}

export function RenameCallForm({ call, onDone }: RenameCallFormProps) {
  const t = useT();
  const { transcription } = useApp();
  const save = useAction({ exclusive: true });
  const field = useRef<HTMLInputElement>(null);
  const errorId = useId();
  // While it is saved, the list shows the new title already.
  const [initial] = useState(() => callTitle(t, call));
  const [text, setText] = useState(initial);

  useLayoutEffect(() => {
    field.current?.focus();
    field.current?.select();
  }, []);

  const commit = async () => {
    if (save.busy) return;
    const title = text.trim();
    if (title === '' || title === initial) {
      onDone();
      return;
    }
    let cause: unknown;
    const rename = () =>
      transcription.renameCall(call.id, title, error => {
        cause = error;
      });
    await save.run(rename, saved => {
      if (saved) onDone();
      else save.setError(cause ? transcriptionErrorText(t, cause) : t('transcription.saveFailed'));
    });
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter') void commit();
    if (event.key !== 'Escape') return;
    event.preventDefault();
    event.stopPropagation();
    if (!save.busy) onDone();
  };
  return (
    <div className="rename-call">
      <input
        ref={field}
        className="input"
        value={text}
        aria-label={t('common.rename')}
        aria-invalid={save.error !== null || undefined}
        aria-describedby={save.error === null ? undefined : errorId}
        readOnly={save.busy}
        maxLength={200}
        onChange={event => {
          setText(event.target.value);
          save.setError(null);
        }}
        onKeyDown={onKeyDown}
        onBlur={() => {
          if (save.error === null) void commit();
        }}
      />
      {save.busy && <span role="status">{t('transcription.saving')}</span>}
      {save.error !== null && (
        <>
          <p id={errorId} role="alert" className="rename-call-error">
            {save.error}
          </p>
          <Button size="sm" icon="refresh" onClick={() => void commit()}>
            {t('transcription.retry')}
          </Button>
        </>
      )}
    </div>
  );
}
