/** Creates, changes and removes projects, and moves chats between them. All of it lives in the settings. */
import { decisionScope, projectDecisionScopes } from '../../domain/decisions/decision-scopes.ts';
import { portErrorCode, VerdalError } from '../../domain/ports/port-errors.ts';
import {
  chatProjectPath,
  detachProjectChats,
  moveChatProject,
  projectDisplayName,
  projectKey,
} from '../../domain/projects/projects.ts';
import {
  PROJECT_FOLDERS_MAX,
  PROJECT_NAME_MAX,
  STORED_PROJECTS_MAX,
  type StoredProject,
} from '../../domain/settings/settings-document.ts';
import type { TaskFolder } from '../../domain/tasks/task-settings.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { WindowSettings } from '../app/default-settings.ts';
import type { UiState } from '../app/ui-state.ts';
import { deriveProjects, folderName } from './derive-projects.ts';
import { taskSettingsForProject, withoutProject } from './task-settings-for-project.ts';

export type ProjectsDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'toasts' | 'patchSettings' | 'localPlace'
>;

export type ProjectChanges = Partial<Pick<StoredProject, 'name' | 'folders' | 'mode'>>;

/** What is refused is thrown to the dialog that asked, and changes nothing. */
export class ProjectsController {
  readonly #core: ProjectsDeps;

  constructor(core: ProjectsDeps) {
    this.#core = core;
  }

  /** Answers the new project's id. Without a name it is called after its first folder. */
  createProject(name: string, folders: readonly TaskFolder[]): string {
    if (folders.length > PROJECT_FOLDERS_MAX) throw new VerdalError('invalid-project');
    const distinct = [...new Map(folders.map(folder => [folder.path, folder])).values()];
    const id = `project_${crypto.randomUUID().replaceAll('-', '')}`;
    const now = Date.now();
    this.#add({
      id,
      path: distinct[0]?.path ?? '',
      folders: distinct,
      name: validName(projectDisplayName(name, distinct)),
      mode: distinct[0]?.mode ?? 'rw',
      createdAt: now,
      updatedAt: now,
    });
    return id;
  }

  openProject(key: string): void {
    this.#core.store.patch(({ ui }) => ({ ui: { ...ui, view: 'project', projectPath: key } }));
  }

  renameProject(key: string, text: string): void {
    const name = validName(text);
    const { chats, settings } = this.#core.store.get();
    const entries = deriveProjects(chats, settings.projects, settings.chatProjects);
    const entry = entries.find(({ path }) => path === key);
    if (!entry) throw new VerdalError('unknown-project');
    this.saveProject(key, { name, mode: entry.mode });
  }

  /** Brings a copy of the server project to which the chat belongs; answers whether it came. */
  async downloadProject(chatId: string): Promise<boolean> {
    const { ports, toasts, localPlace } = this.#core;
    try {
      // False: the user chose no place for it.
      if (!(await ports.remote.downloadProject(chatId))) return false;
    } catch (error) {
      console.warn('a project could not be downloaded:', error);
      const isOriginal = portErrorCode(error) === 'export-source-overwrite-refused';
      toasts.toastKey(
        isOriginal ? 'project.home.downloadIntoOriginal' : 'project.home.downloadFailed',
        'error',
      );
      return false;
    }
    toasts.toastKey(localPlace ? 'project.home.downloaded' : 'project.home.downloading');
    return true;
  }

  /** A folder that was only derived from its chats is stored from now on. */
  saveProject(key: string, { name, folders, mode }: ProjectChanges): void {
    const { projects } = this.#core.store.get().settings;
    const old = projects.find(project => projectKey(project) === key);
    const now = Date.now();
    const namedPath = folders ? (folders[0]?.path ?? '') : (old?.path ?? '');
    const saved: StoredProject = {
      ...old,
      ...(folders && { folders }),
      path: old?.id ? namedPath : key,
      name: name ?? old?.name ?? folderName(key),
      mode: mode ?? folders?.[0]?.mode ?? old?.mode ?? 'rw',
      createdAt: old?.createdAt ?? now,
      updatedAt: now,
    };
    if (!old) this.#add(saved);
    else this.#core.patchSettings({ projects: projects.map(own => (own === old ? saved : own)) });
    if (folders) this.#redraft(saved, projects);
  }

  /** Its chats and its folders stay. */
  removeProject(key: string): void {
    this.#core.store.patch(state => {
      const { settings, draftSettings: draft } = state;
      return {
        settings: settingsWithoutProject(state, key),
        ui: isShown(state.ui, key) ? { ...state.ui, view: 'chats', projectPath: null } : state.ui,
        // Its first message would bring the project back, with its key for a name.
        draftSettings: isDraftedIn(state, key) ? withoutProject(draft, settings.projects) : draft,
      };
    });
  }

  /** Null takes the chat out of its project. */
  moveChatToProject(chatId: string, key: string | null): void {
    const state = this.#core.store.get();
    const { chatProjects } = state.settings;
    this.#core.patchSettings({
      chatProjects: moveChatProject(knownChats(state), chatId, key, chatProjects),
    });
  }

  /** A new task that waits in the project must not keep an access that was just taken away. */
  #redraft(project: StoredProject, before: readonly StoredProject[]): void {
    const { store, localPlace } = this.#core;
    const key = projectKey(project);
    store.patch(state => {
      if (!isDraftedIn(state, key)) return {};
      const { projects, defaultTask: defaults } = state.settings;
      const choice = { projects, defaults, localPlace, modeOf: () => project.mode };
      const draft = withoutProject(state.draftSettings, before);
      return { draftSettings: taskSettingsForProject(draft, key, choice) };
    });
  }

  #add(project: StoredProject): void {
    const { projects } = this.#core.store.get().settings;
    if (projects.length >= STORED_PROJECTS_MAX) throw new VerdalError('project-limit');
    this.#core.patchSettings({ projects: [...projects, project] });
  }
}

function validName(text: string): string {
  const name = text.trim();
  if (name === '' || name.length > PROJECT_NAME_MAX) throw new VerdalError('invalid-project');
  return name;
}

function isShown({ view, projectPath }: UiState, key: string): boolean {
  return view === 'project' && projectPath === key;
}

function isDraftedIn({ draftSettings }: AppState, key: string): boolean {
  return (draftSettings.projectId ?? draftSettings.projectPath) === key;
}

function knownChats({ chats, chatsRead }: AppState) {
  return chatsRead ? chats : null;
}

function settingsWithoutProject(state: AppState, key: string): WindowSettings {
  const { chats, settings } = state;
  const removed = settings.projects.find(project => projectKey(project) === key);
  const projects = settings.projects.filter(project => project !== removed);
  const chatProjects = detachProjectChats(knownChats(state), key, settings.chatProjects);
  const forgotten = projectDecisionScopes(removed, key);
  const inUse = new Set([
    ...projects.flatMap(project => [...projectDecisionScopes(project, projectKey(project))]),
    ...chats
      .filter(chat => chatProjectPath(chat, chatProjects) !== null)
      .map(chat => decisionScope(chat.folder, chat.settings.executionTarget)),
  ]);
  const rules = Object.entries(settings.decisionAgents).filter(
    ([scope]) => !forgotten.has(scope) || inUse.has(scope),
  );
  return { ...settings, projects, chatProjects, decisionAgents: Object.fromEntries(rules) };
}
