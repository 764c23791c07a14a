import { callTitle } from '../../../src/application/calls/call-texts.ts';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useEditableText } from './use-editable-text.ts';
import type { Saves } from './use-save-scheduler.ts';

interface TitleFieldProps {
  readonly call: CallRecord;
  readonly saves: Saves;
}

export function TitleField({ call, saves: { scheduler, state } }: TitleFieldProps) {
  const t = useT();
  const { transcription } = useApp();
  const title = useEditableText(call.title ?? '', callTitle(t, call), state === 'saving');
  const save = (value: string) => {
    // Letter by letter the title was shortened to nothing: none of that is wanted.
    if (value.trim() === '') scheduler.cancel('title');
    else {
      scheduler.schedule('title', onCause => transcription.renameCall(call.id, value, onCause));
    }
  };
  return (
    <input
      className="call-title"
      value={title.text}
      maxLength={200}
      aria-label={t('transcription.titleLabel')}
      title={t('transcription.titleHint')}
      onChange={({ target, nativeEvent }) => {
        title.change(target.value);
        if (!(nativeEvent as InputEvent).isComposing) save(target.value);
      }}
      onCompositionEnd={({ currentTarget }) => save(currentTarget.value)}
      onKeyDown={event => {
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.currentTarget.blur();
      }}
      onBlur={() => {
        title.blur();
        void scheduler.flush();
      }}
    />
  );
}
