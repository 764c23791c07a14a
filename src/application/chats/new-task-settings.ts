import type { TaskFolder, TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { AppState } from '../app/app-state.ts';
import { deriveProjects } from '../projects/derive-projects.ts';
import { taskSettingsForProject } from '../projects/task-settings-for-project.ts';

/** A new task begins with the user's defaults; of the one before it only the model stays. */
export function newTaskSettings(state: AppState, key?: string): TaskSettings {
  const { defaultTask, projects } = state.settings;
  const { projectId: _id, projectPath: _path, ...defaults } = defaultTask;
  const base = { ...defaults, modelId: state.draftSettings.modelId || defaults.modelId };
  if (!key) return { ...base, projectId: null };
  const bare: TaskSettings = { ...base, folders: [], executionTarget: { kind: 'local' } };
  return taskSettingsForProject(bare, key, {
    projects,
    defaults: defaultTask,
    localPlace: true,
    modeOf: path => projectMode(state, path),
  });
}

/** A folder that nothing has written to so far is only read. */
function projectMode({ chats, settings }: AppState, key: string): TaskFolder['mode'] {
  const projects = deriveProjects(chats, settings.projects, settings.chatProjects);
  return projects.find(({ path }) => path === key)?.mode ?? 'ro';
}
