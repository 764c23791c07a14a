/** What is set up beside a single task: what the next one is offered, and how many work at once. */
import { type ServerModel, serverModelChoice } from '../../domain/models/model-choice.ts';
import { taskProjectKey } from '../../domain/projects/projects.ts';
import { subagentsOf } from '../../domain/tasks/task-defaults.ts';
import type { ExecutionTarget, TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { movedTaskSettings } from '../chats/new-task-settings.ts';
import { chatById } from '../chats/stored-chats.ts';
import { LOCAL_PLACE_ID } from './places.ts';
import { settingsForPlace } from './task-places.ts';

const RECENT_FOLDERS_MAX = 8;

type TaskSetupDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'patchSettings' | 'updateTaskSettings' | 'ensureDraftModel' | 'localPlace'
>;

export class TaskSetup {
  readonly #core: TaskSetupDeps;

  constructor(core: TaskSetupDeps) {
    this.#core = core;
  }

  /** The settings of a task that is only being planned, moved to another project or to none. */
  forProject(settings: TaskSettings, key: string | null): TaskSettings {
    const { store, localPlace } = this.#core;
    return movedTaskSettings(store.get(), settings, key, localPlace);
  }

  /** The same moved to a server, or to this computer. */
  async forPlace(settings: TaskSettings, placeId: string): Promise<TaskSettings> {
    const { store, ports } = this.#core;
    const target: ExecutionTarget =
      placeId === LOCAL_PLACE_ID
        ? { kind: 'local' }
        : await ports.remote.defaultTarget(placeId, taskProjectKey(settings));
    return settingsForPlace(settings, target, store.get().settings.defaultTask);
  }

  /** A task that has just been given to a server and names no model takes one of the server's. */
  setRemoteDraftModel(target: ExecutionTarget, offered: readonly ServerModel[]): void {
    const { store } = this.#core;
    const { activeChatId, draftSettings, settings } = store.get();
    const isWaiting = activeChatId === null && draftSettings.executionTarget === target;
    if (!isWaiting || draftSettings.modelId !== '') return;
    const modelId = serverModelChoice(offered, settings.defaultTask.modelId);
    if (modelId) store.patch({ draftSettings: { ...draftSettings, modelId } });
  }

  rememberRecentFolder(path: string): void {
    const recentFolders = [path, ...this.#recentWithout(path)].slice(0, RECENT_FOLDERS_MAX);
    this.#core.patchSettings({ recentFolders });
  }

  removeRecentFolder(path: string): void {
    this.#core.patchSettings({ recentFolders: this.#recentWithout(path) });
  }

  /** Of new tasks; the empty id leaves the choice to the router. */
  setDefaultModel(modelId: string): void {
    const { defaultTask } = this.#core.store.get().settings;
    this.#core.patchSettings({ defaultTask: { ...defaultTask, modelId } });
    this.#core.ensureDraftModel({ previousDefault: defaultTask.modelId });
  }

  removeCommand(id: string): void {
    const { commands = [] } = this.#core.store.get().settings;
    this.#core.patchSettings({ commands: commands.filter(command => command.id !== id) });
  }

  /** Of the chat, or for null of the draft, whichever task is shown by now. */
  async setMaxParallel(chatId: string | null, maxParallel: number): Promise<void> {
    const state = this.#core.store.get();
    const settings = chatId === null ? state.draftSettings : chatById(state, chatId)?.settings;
    if (!settings) return;
    const subagents = subagentsOf(settings);
    if (subagents.maxParallel === maxParallel) return;
    await this.#core.updateTaskSettings({ subagents: { ...subagents, maxParallel } }, chatId);
  }

  #recentWithout(path: string): readonly string[] {
    return this.#core.store.get().settings.recentFolders.filter(recent => recent !== path);
  }
}
