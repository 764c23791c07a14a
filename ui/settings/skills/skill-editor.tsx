import { useEffect, useRef } from 'react';
import {
  type EditedSkill,
  editedSkillProblem,
  isEdited,
} from '../../../src/application/skills/edited-skill.ts';
import { toSkillName } from '../../../src/domain/skills/skill-text.ts';
import {
  SKILL_DESCRIPTION_MAX,
  SKILL_TEXT_MAX,
  type SkillDraft,
} from '../../../src/domain/skills/skills.ts';
import { SKILL_NAME_MAX } from '../../../src/shared/skill-schema.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Callout } from '../../kit/callout.tsx';
import { TextArea } from '../../kit/text-area.tsx';
import { TextField } from '../../kit/text-field.tsx';

interface SkillEditorProps {
  readonly edited: EditedSkill;
  /** Of all skills: no two have the same. */
  readonly names: readonly string[];
  readonly busy: boolean;
  readonly onChange: (edited: EditedSkill) => void;
  readonly onSave: () => void;
  readonly onCancel: () => void;
}

export function SkillEditor(props: SkillEditorProps) {
  const { edited, names, busy, onChange, onSave, onCancel } = props;
  const t = useT();
  const { previous, draft } = edited;
  const problem = editedSkillProblem(edited, names);
  const canSave = problem === null && isEdited(edited) && !busy;
  const title = previous === null ? t('skills.new') : t('skills.edit', { name: previous });
  const change = (changed: Partial<SkillDraft>) =>
    onChange({ ...edited, draft: { ...draft, ...changed } });
  const name = useRef<HTMLInputElement>(null);
  useEffect(() => name.current?.focus(), []);

  const nameError = () => {
    if (problem === 'taken') return t('skills.nameTaken');
    return draft.name !== '' && problem === 'name' ? t('skills.nameInvalid') : undefined;
  };
  return (
    <form
      className="skill-editor"
      aria-label={previous ?? title}
      onSubmit={event => {
        event.preventDefault();
        if (canSave) onSave();
      }}
    >
      <h4>{title}</h4>
      <TextField
        ref={name}
        label={t('skills.name')}
        hint={t('skills.nameHint')}
        error={nameError()}
        maxLength={SKILL_NAME_MAX}
        spellCheck={false}
        autoCapitalize="off"
        readOnly={busy}
        value={draft.name}
        onChange={event => change({ name: event.target.value })}
        onBlur={() => {
          const derived = problem === 'name' && !busy ? toSkillName(draft.name) : null;
          if (derived !== null) change({ name: derived });
        }}
      />
      <TextArea
        label={t('skills.description')}
        hint={t('skills.descriptionHint')}
        placeholder={t('skills.descriptionPlaceholder')}
        maxLength={SKILL_DESCRIPTION_MAX}
        readOnly={busy}
        value={draft.description}
        onChange={event => change({ description: event.target.value })}
      />
      <TextArea
        label={t('skills.body')}
        className="skill-body"
        placeholder={t('skills.bodyPlaceholder')}
        maxLength={SKILL_TEXT_MAX}
        readOnly={busy}
        value={draft.body}
        onChange={event => change({ body: event.target.value })}
      />
      {problem === 'size' && <Callout tone="err">{t('skills.tooLong')}</Callout>}
      <div className="skills-actions">
        <Button type="submit" variant="primary" icon="check" busy={busy} disabled={!canSave}>
          {t('common.save')}
        </Button>
        <Button variant="ghost" disabled={busy} onClick={onCancel}>
          {t('common.cancel')}
        </Button>
      </div>
    </form>
  );
}
