/** The folders that the agent of a task may use, and the ways to give it more. */
import { useEffect, useRef } from 'react';
import {
  addingFolder,
  changingFolderMode,
  removingFolder,
} from '../../src/application/tasks/settings-change.ts';
import { runsLocally } from '../../src/application/tasks/task-places.ts';
import { lastSegment } from '../../src/domain/files/file-names.ts';
import { projectFolders, projectForSettings } from '../../src/domain/projects/projects.ts';
import type { StoredProject } from '../../src/domain/settings/settings-document.ts';
import {
  TASK_FOLDERS_MAX,
  type TaskFolder,
  type TaskSettings,
} from '../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { Icon } from '../kit/icon.tsx';
import { FolderGroup } from './folder-group.tsx';
import { moveAmongRows } from './move-among-rows.ts';
import { RecentFolders } from './recent-folders.tsx';
import { type SettingPopoverProps, TaskPopover } from './task-popover.tsx';
import { useTaskSettingsChange } from './use-task-settings-change.ts';

const ROWS = '.task-popover-row:enabled, .folder-group-row > [aria-haspopup]';

interface FoldersPopoverProps extends SettingPopoverProps {
  readonly onPickFiles?: (() => void) | undefined;
}

export function FoldersPopover(props: FoldersPopoverProps) {
  const { settings, onChange, onPickFiles, ...popover } = props;
  const t = useT();
  const app = useApp();
  const change = useTaskSettingsChange(onChange);
  const project = useStore(state => projectForSettings(settings, state.settings.projects));
  const addRow = useRef<HTMLButtonElement>(null);
  /** The settings may change while the system's dialog stands open. */
  const latest = useRef({ settings, change });
  useEffect(() => {
    latest.current = { settings, change };
  });

  const { folders, projectPath = '' } = settings;
  const isFull = folders.length >= TASK_FOLDERS_MAX;
  const isLocal = runsLocally(settings.executionTarget);
  const isAdvisory =
    isLocal && settings.isolation === 'none' && folders.some(({ mode }) => mode === 'ro');
  const ofProject = isLocal ? projectPaths(settings, project) : [];
  const own = folders.filter(({ path }) => !ofProject.includes(path));

  const add = (path: string) => {
    const adding = addingFolder(latest.current.settings, path);
    if (!adding) return;
    latest.current.change(adding);
    app.taskSetup.rememberRecentFolder(path);
  };
  const pick = async () => {
    const path = await app.fileActions.pickFolder();
    if (path !== null) add(path);
  };
  /** For a press that takes its own row away. */
  const keepFocus = () => addRow.current?.focus({ preventScroll: true });

  const changeMode = isLocal
    ? (folder: TaskFolder) => change(changingFolderMode(settings, folder))
    : undefined;
  const title = isLocal
    ? t(onPickFiles ? 'composer.add' : 'folders.title')
    : t('project.home.inputs');

  return (
    <TaskPopover {...popover} label={title}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it hears the keys of its buttons */}
      <div onKeyDown={event => moveAmongRows(event, ROWS)}>
        {!isLocal && app.capabilities.localPlace && (
          <p className="task-popover-hint">{t('project.home.inputsHint')}</p>
        )}
        {onPickFiles && (
          <button
            type="button"
            className="task-popover-row"
            onClick={() => {
              popover.onClose();
              onPickFiles();
            }}
          >
            <Icon name="paperclip" /> {t('composer.attach')}
          </button>
        )}
        {app.capabilities.localPlace && (
          <button
            ref={addRow}
            type="button"
            className="task-popover-row"
            disabled={isFull}
            onClick={() => void pick()}
          >
            <Icon name="folderOpen" /> {t(isLocal ? 'folders.add' : 'project.home.addInput')}
          </button>
        )}
        {isFull && (
          <p className="task-popover-hint" role="status">
            {t('common.listLimitReached', { count: TASK_FOLDERS_MAX })}
          </p>
        )}
        {isAdvisory && <p className="task-popover-hint">{t('folders.advisory')}</p>}
        <FolderGroup
          title={t('folders.projectGroup', { name: project?.name || lastSegment(projectPath) })}
          folders={folders.filter(({ path }) => ofProject.includes(path))}
          onChange={changeMode}
        />
        <FolderGroup
          title={t(own.length < folders.length ? 'folders.moreInTask' : 'folders.connected')}
          folders={own}
          onChange={changeMode}
          onRemove={path => {
            change(removingFolder(settings, path, project?.remote !== undefined));
            keepFocus();
          }}
        />
        <RecentFolders
          taken={folders}
          disabled={isFull}
          onAdd={path => {
            add(path);
            keepFocus();
          }}
          onRemove={path => {
            app.taskSetup.removeRecentFolder(path);
            keepFocus();
          }}
        />
      </div>
    </TaskPopover>
  );
}

function projectPaths(
  { projectId, projectPath }: TaskSettings,
  project: StoredProject | undefined,
): readonly string[] {
  if (project) return projectFolders(project).map(({ path }) => path);
  return projectId !== null && projectPath ? [projectPath] : [];
}
