/** The folders of a project in its editor, each with how the agent may use it. */
import { useEffect, useId, useRef } from 'react';
import { PROJECT_FOLDERS_MAX } from '../../src/domain/settings/settings-document.ts';
import type { TaskFolder } from '../../src/domain/tasks/task-settings.ts';
import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { Icon } from '../kit/icon.tsx';
import { IconButton } from '../kit/icon-button.tsx';
import { Select } from '../kit/select.tsx';
import './project-sources.css';

interface ProjectSourcesProps {
  readonly folders: readonly TaskFolder[];
  readonly picking: boolean;
  readonly onChange: (folders: readonly TaskFolder[]) => void;
  readonly onAdd: () => void;
}

const MODES = ['rw', 'ro'] as const;

export function ProjectSources({ folders, picking, onChange, onAdd }: ProjectSourcesProps) {
  const t = useT();
  const titleId = useId();
  const addButton = useRef<HTMLButtonElement>(null);
  // A busy button loses the focus.
  useEffect(() => (picking ? () => addButton.current?.focus() : undefined), [picking]);
  const modes = MODES.map(value => ({ value, label: t(`folders.mode.${value}`) }));
  return (
    <section className="project-sources" aria-labelledby={titleId}>
      <h3 id={titleId}>{t('project.sources')}</h3>
      {folders.map(({ path, mode }, index) => (
        <div key={path} className="project-source">
          <Icon name="folder" />
          <span className="project-source-path" title={path}>
            <bdi>{path}</bdi>
          </span>
          <Select
            className="project-source-mode"
            label={`${t('project.mode')}: ${path}`}
            value={mode}
            options={modes}
            onChange={chosen => onChange(folders.with(index, { path, mode: chosen }))}
          />
          <IconButton
            icon="x"
            size="sm"
            label={`${t('project.removeSource')}: ${path}`}
            onClick={() => {
              onChange(folders.toSpliced(index, 1));
              addButton.current?.focus();
            }}
          />
        </div>
      ))}
      <Button
        ref={addButton}
        icon="plus"
        busy={picking}
        disabled={folders.length >= PROJECT_FOLDERS_MAX}
        onClick={onAdd}
      >
        {t('project.addSource')}
      </Button>
    </section>
  );
}
