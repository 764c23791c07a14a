/** What changes in a new task's settings when it is given to another project, or to none. */
import { projectFolders, projectForSettings, projectKey } from '../../domain/projects/projects.ts';
import type { StoredProject } from '../../domain/settings/settings-document.ts';
import { routerModelId } from '../../domain/tasks/task-defaults.ts';
import type { TaskFolder, TaskSettings } from '../../domain/tasks/task-settings.ts';
import { runsLocally, settingsForPlace } from '../tasks/task-places.ts';

export interface ProjectChoice {
  readonly projects: readonly StoredProject[];
  readonly defaults: TaskSettings;
  /** Whether tasks may run on this computer. */
  readonly localPlace: boolean;
  /** How a folder may be used of which nothing is stored. */
  modeOf(path: string): TaskFolder['mode'];
}

const LOCAL = { kind: 'local' } as const;

export function taskSettingsForProject(
  settings: TaskSettings,
  key: string | null,
  { projects, defaults, localPlace, modeOf }: ProjectChoice,
): TaskSettings {
  const left = withoutProject(settings, projects);
  // Where the project lives on its server, a task without it would work on its files.
  if (key === null) return isAtHome(settings, projects) ? onThisComputer(left, defaults) : left;
  const project = projects.find(stored => projectKey(stored) === key);
  const folders = project ? projectFolders(project) : [{ path: key, mode: modeOf(key) }];
  const { projectId: _none, ...rest } = left;
  const projectPath = project?.id ? project.path : key;
  const chosen: TaskSettings = {
    ...rest,
    ...(project?.id && { projectId: project.id }),
    ...(projectPath !== '' && { projectPath }),
    folders: [...folders, ...except(left.folders, folders)],
  };
  if (project?.remote) {
    const placed = settingsForPlace(chosen, { kind: 'remote', ...project.remote }, defaults);
    return project.id ? placed : { ...placed, folders: [] };
  }
  return localPlace ? onThisComputer(chosen, defaults) : chosen;
}

/** Folders that the user added beside the project's own stay. */
export function withoutProject(
  settings: TaskSettings,
  projects: readonly StoredProject[],
): TaskSettings {
  const { projectPath, ...rest } = settings;
  const key = settings.projectId === null ? undefined : (settings.projectId ?? projectPath);
  const project = projects.find(stored => projectKey(stored) === key);
  const own = project ? projectFolders(project) : projectPath ? [{ path: projectPath }] : [];
  return { ...rest, projectId: null, folders: except(settings.folders, own) };
}

function isAtHome(settings: TaskSettings, projects: readonly StoredProject[]): boolean {
  const home = projectForSettings(settings, projects)?.remote;
  const target = settings.executionTarget;
  return (
    target?.kind === 'remote' &&
    target.connectionId === home?.connectionId &&
    target.directory === home.directory
  );
}

function onThisComputer(settings: TaskSettings, defaults: TaskSettings): TaskSettings {
  if (runsLocally(settings.executionTarget)) return { ...settings, executionTarget: LOCAL };
  const placed = settingsForPlace(settings, LOCAL, defaults);
  const { modelId, reasoningEffort } = settings;
  return modelId ? { ...placed, modelId: routerModelId(modelId), reasoningEffort } : placed;
}

function except(
  folders: readonly TaskFolder[],
  others: readonly Pick<TaskFolder, 'path'>[],
): readonly TaskFolder[] {
  return folders.filter(({ path }) => !others.some(other => other.path === path));
}
