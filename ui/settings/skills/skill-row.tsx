import type { SkillInfo } from '../../../src/domain/skills/skills.ts';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { OnOffSwitch } from '../parts/on-off-switch.tsx';
import { SettingsListRow } from '../parts/settings-list-row.tsx';

interface SkillRowProps {
  readonly skill: SkillInfo;
  readonly busy: boolean;
  readonly onToggle: (enabled: boolean) => void;
  readonly onEdit: () => void;
  readonly onRemove: () => void;
}

export function SkillRow({ skill, busy, onToggle, onEdit, onRemove }: SkillRowProps) {
  const t = useT();
  const { name, description, enabled, source, extraFiles } = skill;
  return (
    <SettingsListRow
      name={name}
      description={description || t('skills.noDescription')}
      metadata={
        <>
          <span>{t(`skills.source.${source}`)}</span>
          {extraFiles > 0 && <span>{t('skills.files', { count: extraFiles })}</span>}
        </>
      }
      actions={
        <>
          <OnOffSwitch name={name} on={enabled} disabled={busy} onChange={onToggle} />
          <IconButton
            icon="pencil"
            size="sm"
            label={t('skills.edit', { name })}
            disabled={busy}
            onClick={onEdit}
          />
          <IconButton
            icon="trash"
            size="sm"
            label={`${t('common.delete')}: ${name}`}
            disabled={busy}
            onClick={onRemove}
          />
        </>
      }
    />
  );
}
