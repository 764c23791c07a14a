import { projectFolders, projectKey } from '../../domain/projects.ts';
import type { TaskFolder, TaskSettings } from '../../domain/task-settings.ts';
import type { AppState } from '../app/app-state.ts';
import { deriveProjects } from '../projects/derive-projects.ts';
import { settingsForPlace } from '../rules/task-places.ts';

/** A new task begins with the user's defaults; of the one before it only the model stays. */
export function newTaskSettings(state: AppState, key?: string): TaskSettings {
  const { defaultTask, projects } = state.settings;
  const { projectId: _id, projectPath: _path, ...defaults } = defaultTask;
  const base = { ...defaults, modelId: state.draftSettings.modelId || defaults.modelId };
  if (!key) return { ...base, projectId: null };
  const project = projects.find(stored => projectKey(stored) === key);
  const projectPath = project?.id ? project.path : key;
  const settings: TaskSettings = {
    ...base,
    ...(project?.id && { projectId: project.id }),
    ...(projectPath !== '' && { projectPath }),
    folders: project ? projectFolders(project) : [{ path: key, mode: projectMode(state, key) }],
  };
  if (!project?.remote) return { ...settings, executionTarget: { kind: 'local' } };
  const placed = settingsForPlace(settings, { kind: 'remote', ...project.remote }, defaultTask);
  return project.id ? placed : { ...placed, folders: [] };
}

/** A folder that nothing has written to so far is only read. */
function projectMode({ chats, settings }: AppState, key: string): TaskFolder['mode'] {
  const projects = deriveProjects(chats, settings.projects, settings.chatProjects);
  return projects.find(({ path }) => path === key)?.mode ?? 'ro';
}
