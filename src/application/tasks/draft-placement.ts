/** Where a new task runs and with which model, as long as the user leaves that to the application. */

import { VerdalError } from '../../domain/ports/port-errors.ts';
import { projectForSettings, taskProjectKey } from '../../domain/projects/projects.ts';
import type { ExecutionTarget, TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps, DraftModelOptions } from '../app/controller-deps.ts';
import { chatById } from '../chats/stored-chats.ts';
import { chooseDraftModel } from '../models/choose-draft-model.ts';
import {
  firstServerPlace,
  LOCAL_PLACE_ID,
  listPlaces,
  type PlaceReason,
  placeIdOf,
  type TaskPlace,
} from './places.ts';
import { runsLocally, settingsForPlace } from './task-places.ts';

/** What is said to a user who chooses a place that can't take the task. */
const REFUSALS: Readonly<Record<Exclude<PlaceReason, 'fixed-home'>, string>> = {
  disconnected: 'remote-server-disconnected',
  connecting: 'remote-server-disconnected',
  incompatible: 'remote-server-disconnected',
  error: 'remote-server-disconnected',
  'models-unlinked': 'remote-router-models-unavailable',
  'budget-review': 'remote-cloud-budget-review-required',
};

type DraftPlacementDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'localPlace' | 'updateTaskSettings'
>;

export class DraftPlacement {
  readonly #core: DraftPlacementDeps;
  /** One at a time. */
  #placing: Promise<void> | null = null;
  /** Grows with every choice of the user's: whatever was begun before it is dropped. */
  #choices = 0;
  #disposed = false;
  #modelPicked = false;
  /** What the last automatic choice set: the next one may replace it. */
  #autoModel: string | null = null;

  constructor(core: DraftPlacementDeps) {
    this.#core = core;
  }

  ensureDraftModel({ fresh = false, previousDefault }: DraftModelOptions = {}): void {
    if (fresh) this.#modelPicked = false;
    const { store } = this.#core;
    const { draftSettings, models, balance, settings } = store.get();
    // A server has a list of models of its own.
    if (!runsLocally(draftSettings.executionTarget)) return;
    const current = draftSettings.modelId;
    const modelId = chooseDraftModel({
      current,
      models,
      available: balance?.available ?? null,
      quota: balance?.freeQuota ?? null,
      picked: this.#modelPicked,
      chosen: settings.defaultTask.modelId,
      implicit: ['', this.#autoModel, previousDefault].includes(current),
    });
    if (modelId === null || modelId === current) return;
    this.#autoModel = modelId;
    store.patch(state => ({ draftSettings: { ...state.draftSettings, modelId } }));
  }

  draftModelPicked(): void {
    this.#modelPicked = true;
    this.#autoModel = null;
  }

  /** Where tasks can't run on this computer, a new one is given to the first server that takes it. */
  async ensureDraftPlace(): Promise<void> {
    if (this.#disposed || this.#core.localPlace) return;
    this.#placing ??= this.#placeDraft().finally(() => {
      this.#placing = null;
    });
    await this.#placing;
  }

  /** Fails when the place can't take the task now. `homeFolder` is the one that makes its project. */
  async chooseDraftPlace(placeId: string, homeFolder?: string): Promise<void> {
    this.#choices += 1;
    const choice = this.#choices;
    const { store, ports, updateTaskSettings } = this.#core;
    const before = store.get();
    const settings = withHome(shownSettings(before), homeFolder);
    if (placeIdOf(settings.executionTarget) === placeId) return;
    const place = this.#placesOf(settings).find(({ id }) => id === placeId);
    const reason = place ? place.reason : 'disconnected';
    if (reason === 'fixed-home') return;
    if (reason) throw new VerdalError(REFUSALS[reason]);
    const target: ExecutionTarget =
      placeId === LOCAL_PLACE_ID
        ? { kind: 'local' }
        : await ports.remote.defaultTarget(placeId, taskProjectKey(settings));

    const state = store.get();
    const { activeChatId } = state;
    const now = shownSettings(state);
    const isOvertaken = choice !== this.#choices || activeChatId !== before.activeChatId;
    if (isOvertaken || !isSameWork(now, shownSettings(before))) return;
    const { defaultTask } = state.settings;
    const placed = settingsForPlace(withHome(now, homeFolder), target, defaultTask);
    const isPlaced = await updateTaskSettings(placed, activeChatId);
    const needsModel = target.kind === 'local' && store.get().draftSettings.modelId === '';
    if (isPlaced && activeChatId === null && needsModel) this.ensureDraftModel({ fresh: true });
  }

  dispose(): void {
    this.#disposed = true;
    this.#choices += 1;
  }

  async #placeDraft(): Promise<void> {
    const { store, ports } = this.#core;
    const choice = this.#choices;
    while (isUnplaced(store.get())) {
      const place = this.#firstServer();
      if (!place) return;
      const { draftSettings } = store.get();
      const project = taskProjectKey(draftSettings);
      const target = await ports.remote.defaultTarget(place.id, project).catch(() => null);
      const state = store.get();
      if (!target || choice !== this.#choices || !isUnplaced(state)) return;
      // What the target was asked for may have changed meanwhile.
      const isSame =
        this.#firstServer()?.id === place.id && isSameWork(state.draftSettings, draftSettings);
      if (!isSame) continue;
      const placed = settingsForPlace(state.draftSettings, target, state.settings.defaultTask);
      store.patch({ draftSettings: { ...placed, folders: [] } });
    }
  }

  #firstServer(): TaskPlace | null {
    return firstServerPlace(this.#placesOf(this.#core.store.get().draftSettings));
  }

  #placesOf(settings: TaskSettings): readonly TaskPlace[] {
    const { store, localPlace } = this.#core;
    const { remoteConnections, settings: stored } = store.get();
    const home = projectForSettings(settings, stored.projects)?.remote;
    return listPlaces(remoteConnections, { localPlace, home });
  }
}

function shownSettings(state: AppState): TaskSettings {
  return chatById(state, state.activeChatId)?.settings ?? state.draftSettings;
}

function withHome(settings: TaskSettings, homeFolder: string | undefined): TaskSettings {
  if (homeFolder === undefined || settings.projectId === null) return settings;
  return { ...settings, projectPath: homeFolder };
}

function isUnplaced({ activeChatId, draftSettings }: AppState): boolean {
  return activeChatId === null && runsLocally(draftSettings.executionTarget);
}

function isSameWork(one: TaskSettings, other: TaskSettings): boolean {
  return (
    one.projectId === other.projectId &&
    one.projectPath === other.projectPath &&
    placeIdOf(one.executionTarget) === placeIdOf(other.executionTarget)
  );
}
