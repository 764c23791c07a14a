/** Keeps a usable model in the draft of a new task while catalogue, balance and quota change. */
import type { ControllerDeps, DraftModelOptions } from '../app/controller-deps.ts';
import { chooseDraftModel } from '../models/choose-draft-model.ts';
import { runsLocally } from './task-places.ts';

export class DraftPlacement {
  readonly #store: ControllerDeps['store'];
  #modelPicked = false;
  /** What the last automatic choice set: the next one may replace it. */
  #autoModel: string | null = null;

  constructor({ store }: Pick<ControllerDeps, 'store'>) {
    this.#store = store;
  }

  ensureDraftModel({ fresh = false, previousDefault }: DraftModelOptions = {}): void {
    if (fresh) this.#modelPicked = false;
    const { draftSettings, models, balance, settings } = this.#store.get();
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
    this.#store.patch(state => ({ draftSettings: { ...state.draftSettings, modelId } }));
  }

  draftModelPicked(): void {
    this.#modelPicked = true;
    this.#autoModel = null;
  }
}
