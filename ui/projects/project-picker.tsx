/** The project of a new task, found by its name or its folder. */
import { useState } from 'react';
import type { ProjectEntry } from '../../src/application/projects/derive-projects.ts';
import { serverDisplayName } from '../../src/application/servers/server-names.ts';
import { taskProjectKey } from '../../src/domain/projects/projects.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { moveAmongRows } from '../tasks/move-among-rows.ts';
import { PopoverSearchField } from '../tasks/popover-search-field.tsx';
import { type SettingPopoverProps, TaskPopover } from '../tasks/task-popover.tsx';
import { useProjects } from './use-projects.ts';
import './project-picker.css';

const ROWS = 'input, .task-popover-row:enabled';

interface ProjectPickerProps extends Omit<SettingPopoverProps, 'onChange'> {
  /** Absent: the project is that of the new task that is shown. */
  readonly onChoose?: ((key: string | null) => void) | undefined;
}

export function ProjectPicker({ settings, onChoose, ...popover }: ProjectPickerProps) {
  const t = useT();
  return (
    <TaskPopover {...popover} label={t('composer.project')} width={320} searched>
      <ProjectChoice
        current={taskProjectKey(settings, '')}
        onChoose={onChoose}
        onClose={popover.onClose}
      />
    </TaskPopover>
  );
}

interface ProjectChoiceProps {
  readonly current: string | undefined;
  readonly onChoose: ProjectPickerProps['onChoose'];
  readonly onClose: () => void;
}

/** Drawn only while the picker is open: the search begins anew each time. */
function ProjectChoice({ current, onChoose, onClose }: ProjectChoiceProps) {
  const t = useT();
  const app = useApp();
  const projects = useProjects(useStore(state => state.chats));
  const [search, setSearch] = useState('');
  const query = search.trim().toLowerCase();
  const found = projects.filter(({ name, path }) =>
    [name, path].some(text => text.toLowerCase().includes(query)),
  );

  const choose = (key: string | null) => {
    onClose();
    if (onChoose) onChoose(key);
    else app.chats.chooseDraftProject(key);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of its controls
    <div className="task-popover-choice" onKeyDown={event => moveAmongRows(event, ROWS)}>
      <PopoverSearchField
        label={t('composer.project.search')}
        query={search}
        onQuery={setSearch}
        onFirstResult={() => found[0] && choose(found[0].path)}
      />
      {found.length > 0 ? (
        <div role="menu" aria-label={t('composer.project')} className="task-popover-list">
          {found.map(project => (
            <ProjectRow
              key={project.path}
              project={project}
              chosen={project.path === current}
              onChoose={choose}
            />
          ))}
        </div>
      ) : (
        <p className="task-popover-hint" role="status">
          {t(query ? 'composer.project.none' : 'composer.project.empty')}
        </p>
      )}
      <div className="task-popover-section">
        {!onChoose && (
          <button
            type="button"
            className="task-popover-row"
            onClick={() => {
              onClose();
              app.patchUi({ projectEditorOpen: true });
            }}
          >
            <Icon name="plus" /> {t('composer.project.new')}
          </button>
        )}
        <button
          type="button"
          className="task-popover-row"
          disabled={!current}
          onClick={() => choose(null)}
        >
          <Icon name="x" /> {t('composer.project.without')}
        </button>
      </div>
    </div>
  );
}

interface ProjectRowProps {
  readonly project: ProjectEntry;
  readonly chosen: boolean;
  readonly onChoose: (key: string) => void;
}

function ProjectRow({ project, chosen, onChoose }: ProjectRowProps) {
  const t = useT();
  const { path, name, folders, remote } = project;
  const server = useStore(({ remoteConnections }) =>
    remoteConnections.find(({ id }) => id === remote?.connectionId),
  );
  const count = folders?.length || 1;
  const place = server ? serverDisplayName(t, server) : t('project.home.serverUnavailable');
  return (
    <button
      type="button"
      role="menuitemradio"
      aria-checked={chosen}
      className="task-popover-row project-picker-row"
      title={folders?.[0]?.path ?? path}
      onClick={() => onChoose(path)}
    >
      <Icon name="folder" />
      <span className="project-picker-names">
        <span className="task-popover-name">{name}</span>
        <span className="task-popover-name project-picker-hint">
          {t('composer.project.folders', { count })} · {remote ? place : t('remote.local')}
        </span>
      </span>
      {chosen && <Icon name="check" />}
    </button>
  );
}
