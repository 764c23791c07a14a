import {
  PROGRAM_KINDS,
  type ProgramKind,
} from '../../src/application/language-tools/own-programs.ts';
import { joinCommandLine } from '../../src/application/settings/command-lines.ts';
import type { LanguageTools } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { IconButton } from '../kit/icon-button.tsx';
import { Badge } from '../kit/status-marks.tsx';

interface OwnProgramsProps {
  readonly tools: LanguageTools;
  readonly onChange: (tools: LanguageTools) => void;
}

export function OwnPrograms({ tools, onChange }: OwnProgramsProps) {
  const t = useT();
  const programs = PROGRAM_KINDS.flatMap(kind => tools[kind].map(program => ({ kind, program })));
  if (programs.length === 0) return null;
  const remove = (kind: ProgramKind, id: string) =>
    onChange({ ...tools, [kind]: tools[kind].filter(program => program.id !== id) });
  return (
    <ul className="language-tools-list" aria-label={t('settings.code.programs')}>
      {programs.map(({ kind, program: { id, command, extensions } }) => (
        <li key={`${kind}:${id}`}>
          <div className="language-tools-text">
            <strong>
              {id} <Badge>{t(`languageTools.kind.${kind}`)}</Badge>
            </strong>
            <span className="setting-hint">
              {command ? <code>{joinCommandLine(command)}</code> : t('languageTools.builtin')}
              {extensions.length > 0 && ` · ${extensions.join(' ')}`}
            </span>
          </div>
          <IconButton
            icon="trash"
            size="sm"
            label={t('common.delete')}
            onClick={() => remove(kind, id)}
          />
        </li>
      ))}
    </ul>
  );
}
