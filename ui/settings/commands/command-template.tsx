import { useLayoutEffect, useRef, useState } from 'react';
import { TASK_COMMAND_TEMPLATE_MAX } from '../../../src/shared/agent-options-schema.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { TextArea } from '../../kit/text-area.tsx';
import { insertPlaceholder, type Placeholder, type Selection } from './insert-placeholder.ts';

const PLACEHOLDERS = [
  { id: 'all', placeholder: '$ARGUMENTS' },
  { id: 'first', placeholder: '$1' },
  { id: 'second', placeholder: '$2' },
] as const;

interface CommandTemplateProps {
  readonly template: string;
  readonly onChange: (template: string) => void;
}

/** What the agent gets, with the places for what is typed behind the command's name. */
export function CommandTemplate({ template, onChange }: CommandTemplateProps) {
  const t = useT();
  const field = useRef<HTMLTextAreaElement>(null);
  const selection = useRef<Selection>(null);
  const caret = useRef<number>(null);
  const [isFull, setIsFull] = useState(false);

  useLayoutEffect(() => {
    if (caret.current === null) return;
    field.current?.focus();
    field.current?.setSelectionRange(caret.current, caret.current);
    caret.current = null;
  });

  const insert = (placeholder: Placeholder) => {
    const inserted = insertPlaceholder(template, placeholder, selection.current);
    setIsFull(inserted === null);
    if (!inserted) return;
    caret.current = inserted.caret;
    onChange(inserted.template);
  };
  const remember = ({ selectionStart, selectionEnd }: HTMLTextAreaElement) => {
    selection.current = { start: selectionStart, end: selectionEnd };
  };

  return (
    <div className="field">
      <TextArea
        ref={field}
        label={t('commands.template')}
        hint={t('commands.templateHint')}
        maxLength={TASK_COMMAND_TEMPLATE_MAX}
        value={template}
        onSelect={event => remember(event.currentTarget)}
        onChange={event => {
          remember(event.target);
          setIsFull(false);
          onChange(event.target.value);
        }}
      >
        <div className="command-placeholders">
          {PLACEHOLDERS.map(({ id, placeholder }) => (
            <Button key={id} size="sm" icon="plus" onClick={() => insert(placeholder)}>
              {t(`commands.insert.${id}`)} <code>{placeholder}</code>
            </Button>
          ))}
        </div>
      </TextArea>
      {isFull && (
        <p className="field-error" role="alert">
          {t('commands.insert.limit', { limit: TASK_COMMAND_TEMPLATE_MAX })}
        </p>
      )}
      <p className="field-hint">{t('commands.quotes')}</p>
    </div>
  );
}
