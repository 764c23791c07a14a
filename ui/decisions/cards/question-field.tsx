/** One question with its options and the room for the user's own words. */
import type { ComponentProps, KeyboardEvent } from 'react';
import { ANSWER_MAX } from '../../../src/domain/chats/message-limits.ts';
import type { QuestionItem } from '../../../src/domain/chats/message-parts.ts';
import {
  type OptionView,
  optionViews,
  splitQuestion,
} from '../../../src/domain/decisions/question-text.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Badge } from '../../kit/status-marks.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { moveAmongRows } from '../../tasks/move-among-rows.ts';
import './question-field.css';

/** Own words count in place of what is picked. */
export interface AnswerDraft {
  readonly picked: readonly string[];
  readonly own: string;
}

interface QuestionFieldProps {
  readonly question: QuestionItem;
  readonly draft: AnswerDraft;
  readonly disabled: boolean;
  /** Says the question itself; a lone one is said by its card. */
  readonly legend: boolean;
  readonly header: string;
  /** The values that an agent would choose. */
  readonly advice: readonly string[];
  readonly waiting: boolean;
  readonly onChange: (draft: AnswerDraft) => void;
  /** Given, a press on an option is the whole answer. */
  readonly onChoose: ((value: string) => void) | undefined;
  readonly onSubmit: () => void;
}

export function QuestionField(props: QuestionFieldProps) {
  const { question, draft, disabled, legend, header, advice, waiting } = props;
  const { onChange, onChoose, onSubmit } = props;
  const t = useT();
  const options = optionViews(question);
  const hasOwn = draft.own.trim() !== '';
  // What is marked is what will be sent.
  const picked = hasOwn ? [] : draft.picked;
  const role = question.multiple ? 'checkbox' : 'radio';
  const group = !onChoose && {
    role: question.multiple ? 'group' : 'radiogroup',
    'aria-label': question.question,
  };

  const press = (value: string) => {
    if (onChoose) return onChoose(value);
    if (!question.multiple) return onChange({ own: '', picked: [value] });
    const others = picked.filter(one => one !== value);
    onChange({ own: '', picked: picked.includes(value) ? others : [...others, value] });
  };

  const submitOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    if (hasOwn) onSubmit();
  };

  return (
    <fieldset className="question-field" disabled={disabled}>
      {legend && (
        <legend>
          {header && <span className="question-header">{header}</span>}
          <QuestionText text={question.question} />
        </legend>
      )}
      {options.length > 0 && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the arrows of its buttons; they only move, as picking may be answering
        <div
          className="question-options"
          {...group}
          onKeyDown={event => moveAmongRows(event, 'button')}
        >
          {options.map((option, index) => (
            <AnswerOption
              key={index}
              option={option}
              choice={onChoose ? undefined : { role, picked: picked.includes(option.value) }}
              advised={advice.includes(option.value)}
              waiting={waiting}
              data-option={onChoose && index + 1}
              onClick={() => press(option.value)}
            />
          ))}
        </div>
      )}
      {(question.custom || options.length === 0) && (
        <div className="question-own">
          <TextField
            aria-label={t('decisions.ownAnswerLabel')}
            placeholder={t('decisions.ownAnswer')}
            maxLength={ANSWER_MAX}
            value={draft.own}
            onChange={event => onChange({ ...draft, own: event.target.value })}
            onKeyDown={submitOnEnter}
          />
          {onChoose && hasOwn && (
            <IconButton icon="arrowUp" label={t('decisions.send')} onClick={onSubmit} />
          )}
        </div>
      )}
    </fieldset>
  );
}

export function QuestionText({ text }: { readonly text: string }) {
  const { context, ask } = splitQuestion(text);
  return (
    <div className="question-text selectable">
      {context && <p className="question-context">{context}</p>}
      <p>{ask}</p>
    </div>
  );
}

interface OptionProps extends ComponentProps<'button'> {
  readonly option: Partial<OptionView> & Pick<OptionView, 'label'>;
  /** Absent where a press answers at once. */
  readonly choice?: { readonly role: 'radio' | 'checkbox'; readonly picked: boolean } | undefined;
  readonly advised?: boolean;
  /** It looks as if it were off, but can hold the focus. */
  readonly waiting?: boolean;
}

export function AnswerOption({ option, choice, advised, waiting, ...button }: OptionProps) {
  const t = useT();
  const { label, description, recommended } = option;
  return (
    <button
      type="button"
      aria-disabled={waiting || undefined}
      {...button}
      className={classNames(
        'question-option',
        choice?.picked && 'is-picked',
        advised && 'is-advised',
      )}
      {...(choice && { role: choice.role, 'aria-checked': choice.picked })}
    >
      {choice && (
        <span className={`question-option-mark is-${choice.role}`}>
          {choice.picked && <Icon name="check" size={12} strokeWidth={3} />}
        </span>
      )}
      <span className="question-option-text">
        <span className="question-option-label">
          <span>{label}</span>
          {recommended && <Badge tone="accent">{t('decisions.recommended')}</Badge>}
        </span>
        {description && <span className="question-option-description">{description}</span>}
      </span>
    </button>
  );
}
