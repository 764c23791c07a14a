/** Opens a new task with the model that a link names, as soon as the window can tell of it. */
import { usableModelById } from '../../domain/models/model-choice.ts';
import { withRouterModelPrefix } from '../../domain/tasks/task-defaults.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { runsLocally } from '../tasks/task-places.ts';
import { modelChange } from './reasoning.ts';

export type ModelLinkOutcome = 'applied' | 'ignored';

type ModelLinkDeps = Pick<ControllerDeps, 'store' | 'newChat' | 'updateTaskSettings'>;

interface PendingLink {
  readonly modelId: string;
  settle(outcome: ModelLinkOutcome): void;
  stopWatching(): void;
}

export class ModelLink {
  readonly #core: ModelLinkDeps;
  #pending: PendingLink | null = null;
  #ready = false;
  #disposed = false;

  constructor(core: ModelLinkDeps) {
    this.#core = core;
  }

  /** A link that still waits gives way to this one. */
  open(modelId: string): Promise<ModelLinkOutcome> {
    if (this.#disposed) return Promise.resolve('ignored');
    this.#take()?.settle('ignored');
    return new Promise(settle => {
      const stopWatching = this.#core.store.subscribe(() => this.#try());
      this.#pending = { modelId, settle, stopWatching };
      this.#try();
    });
  }

  started(): void {
    this.#ready = true;
    this.#try();
  }

  dispose(): void {
    this.#disposed = true;
    this.#take()?.settle('ignored');
  }

  #take(): PendingLink | null {
    const link = this.#pending;
    this.#pending = null;
    link?.stopWatching();
    return link;
  }

  #try(): void {
    const { auth, models } = this.#core.store.get();
    if (!this.#ready || auth.kind !== 'signed-in' || models.length === 0) return;
    // Taken first: applying it changes the store, which would try it again.
    const link = this.#take();
    link?.settle(this.#apply(link.modelId));
  }

  #apply(modelId: string): ModelLinkOutcome {
    const { store, newChat, updateTaskSettings } = this.#core;
    const model = usableModelById(store.get().models, modelId);
    if (!model) return 'ignored';
    newChat();
    const { executionTarget, reasoningEffort } = store.get().draftSettings;
    const id = runsLocally(executionTarget) ? model.id : withRouterModelPrefix(model.id);
    void updateTaskSettings(modelChange({ ...model, id }, reasoningEffort), null);
    return 'applied';
  }
}
