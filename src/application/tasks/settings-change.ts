/** Changes of a task's settings, as the screens make them. */
import {
  TASK_FOLDERS_MAX,
  type TaskFolder,
  type TaskSettings,
} from '../../domain/tasks/task-settings.ts';

/** A setting that a task can do without is taken away by giving it as undefined. */
export type TaskSettingsChange = {
  readonly [Key in keyof TaskSettings]?:
    | TaskSettings[Key]
    | (undefined extends TaskSettings[Key] ? undefined : never);
};

export function withChange(settings: TaskSettings, change: TaskSettingsChange): TaskSettings {
  const changed = Object.assign({ ...settings }, change);
  for (const [key, value] of Object.entries(change)) {
    if (value === undefined) Reflect.deleteProperty(changed, key);
  }
  return changed;
}

/** Null when the task has the folder already, or no room for it. */
export function addingFolder(settings: TaskSettings, path: string): TaskSettingsChange | null {
  const { folders, projectPath, projectId = null, executionTarget } = settings;
  if (folders.length >= TASK_FOLDERS_MAX || folders.some(folder => folder.path === path))
    return null;
  const isFirst = executionTarget?.kind !== 'remote' && !projectPath && folders.length === 0;
  return {
    folders: [...folders, { path, mode: 'ro' }],
    ...(isFirst && { projectPath: path, projectId }),
  };
}

/** The path of a project that lives on a server is its name there, and stays. */
export function removingFolder(
  settings: TaskSettings,
  path: string,
  hasServerHome: boolean,
): TaskSettingsChange {
  const folders = settings.folders.filter(folder => folder.path !== path);
  const movesProject = settings.projectPath === path && !hasServerHome;
  return { folders, ...(movesProject && { projectPath: folders[0]?.path }) };
}

export function changingFolderMode(
  { folders }: TaskSettings,
  changed: TaskFolder,
): TaskSettingsChange {
  return { folders: folders.map(folder => (folder.path === changed.path ? changed : folder)) };
}
