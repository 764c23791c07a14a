import { type KeyboardEvent, type RefObject, useState } from 'react';
import type { PermissionRule } from '../../src/domain/tasks/task-settings.ts';
import {
  PERMISSION_PATTERN_MAX,
  permissionPatternSchema,
} from '../../src/shared/agent-options-schema.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Select } from '../kit/select.tsx';
import { TextField } from '../kit/text-field.tsx';
import { FIELD_EXAMPLES } from '../settings/parts/field-examples.ts';
import { actionOptions, type RuleAction, type RuleTool, toolOptions } from './rule-options.ts';

interface NewRuleProps {
  readonly field: RefObject<HTMLInputElement | null>;
  /** The list has no room. */
  readonly disabled: boolean;
  readonly onAdd: (rule: PermissionRule) => void;
}

export function NewRule({ field, disabled, onAdd }: NewRuleProps) {
  const t = useT();
  const [tool, setTool] = useState<RuleTool>('bash');
  const [action, setAction] = useState<RuleAction>('ask');
  const [text, setText] = useState('');
  const pattern = permissionPatternSchema.safeParse(text).data;
  const canAdd = pattern !== undefined && !disabled;

  const add = () => {
    if (!canAdd) return;
    onAdd({ tool, pattern, action });
    setText('');
    field.current?.focus();
  };
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
    event.preventDefault();
    add();
  };

  return (
    <div className="rules-new">
      <Select label={t('rules.tool')} options={toolOptions(t)} value={tool} onChange={setTool} />
      <TextField
        ref={field}
        className="rules-code"
        aria-label={t('rules.pattern')}
        placeholder={`${t('rules.pattern')}: ${FIELD_EXAMPLES.permissionPattern}`}
        maxLength={PERMISSION_PATTERN_MAX}
        spellCheck={false}
        value={text}
        onChange={event => setText(event.target.value)}
        onKeyDown={addOnEnter}
      />
      <Select
        label={t('rules.action')}
        options={actionOptions(t)}
        value={action}
        onChange={setAction}
      />
      <Button icon="plus" disabled={!canAdd} onClick={add}>
        {t('rules.add')}
      </Button>
    </div>
  );
}
