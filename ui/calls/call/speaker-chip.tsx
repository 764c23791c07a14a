import { speakerLabelText } from '../../../src/application/calls/call-texts.ts';
import type { CallSpeaker } from '../../../src/domain/calls/transcript.ts';
import { useT } from '../../app/use-t.ts';
import { Icon } from '../../kit/icon.tsx';
import { SpeakerDot } from '../speaker-dot.tsx';
import { useEditableText } from './use-editable-text.ts';
import './speaker-chip.css';

interface SpeakerChipProps {
  readonly speakers: readonly CallSpeaker[];
  readonly speaker: CallSpeaker;
  readonly saving: boolean;
  readonly onRename: (name: string) => void;
}

/** The user is always "You"; everybody else can be named. */
export function SpeakerChip({ speakers, speaker, saving, onRename }: SpeakerChipProps) {
  const t = useT();
  const { id } = speaker;
  const stored = speaker.name ?? '';
  const name = useEditableText(stored, stored, saving);
  const label = speakerLabelText(t, speakers, id);
  const dot = <SpeakerDot speakers={speakers} id={id} />;
  if (id === 'me') {
    return (
      <li className="speaker-chip">
        {dot}
        {label}
      </li>
    );
  }
  const placeholder = speakerLabelText(t, unnamed(speakers), id);
  return (
    <li>
      <label className="speaker-chip is-editable">
        {dot}
        <input
          value={name.text}
          placeholder={placeholder}
          maxLength={100}
          aria-label={t('transcription.speakerName', { name: label })}
          onChange={({ target, nativeEvent }) => {
            name.change(target.value);
            if (!(nativeEvent as InputEvent).isComposing) onRename(target.value);
          }}
          onCompositionEnd={({ currentTarget }) => onRename(currentTarget.value)}
          onKeyDown={event => {
            if (event.key === 'Enter' && !event.nativeEvent.isComposing) event.currentTarget.blur();
          }}
          onBlur={name.blur}
        />
        <Icon name="pencil" size={12} />
      </label>
    </li>
  );
}

function unnamed(speakers: readonly CallSpeaker[]): readonly CallSpeaker[] {
  return speakers.map(({ id }) => ({ id, name: null }));
}
