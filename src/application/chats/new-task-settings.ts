import type { TaskFolder, TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { AppState } from '../app/app-state.ts';
import { deriveProjects } from '../projects/derive-projects.ts';
import {
  type ProjectChoice,
  taskSettingsForProject,
} from '../projects/task-settings-for-project.ts';

/** A new task begins with the user's defaults; of the one before it only the model stays. */
export function newTaskSettings(state: AppState, key?: string): TaskSettings {
  const { defaultTask } = state.settings;
  const { projectId: _id, projectPath: _path, ...defaults } = defaultTask;
  const base = { ...defaults, modelId: state.draftSettings.modelId || defaults.modelId };
  if (!key) return { ...base, projectId: null };
  const bare: TaskSettings = { ...base, folders: [], executionTarget: { kind: 'local' } };
  return taskSettingsForProject(bare, key, projectChoice(state, true));
}

/** The settings of a task that hasn't begun, moved to another project or to none. */
export function movedTaskSettings(
  state: AppState,
  settings: TaskSettings,
  key: string | null,
  localPlace: boolean,
): TaskSettings {
  return taskSettingsForProject(settings, key, projectChoice(state, localPlace));
}

function projectChoice(state: AppState, localPlace: boolean): ProjectChoice {
  const { projects, defaultTask: defaults } = state.settings;
  return { projects, defaults, localPlace, modeOf: path => projectMode(state, path) };
}

/** A folder that nothing has written to so far is only read. */
function projectMode({ chats, settings }: AppState, key: string): TaskFolder['mode'] {
  const projects = deriveProjects(chats, settings.projects, settings.chatProjects);
  return projects.find(({ path }) => path === key)?.mode ?? 'ro';
}
