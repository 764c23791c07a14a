/** Shows what the user does before the main process has answered, and takes it back if it fails. */
import { isOutcomeUnknown } from '../../domain/ports/port-errors.ts';
import type { AppState } from './app-state.ts';
import type { AppStore, Equality, ProjectionHandle, StateChange } from './app-store.ts';

/** The object that is changed: its kind, a colon and its id. */
export type OptimisticKey = `${string}:${string}`;

export interface OptimisticChange<Input> {
  readonly select: (state: AppState) => Input;
  readonly change: (input: Input) => StateChange;
  readonly equal?: Equality<Input>;
}

interface Operation {
  readonly intent: string;
  readonly promise: Promise<unknown>;
}

export class OptimisticRunner {
  readonly #store: AppStore;
  /** The latest operation on each object; the older ones are in its chain. */
  readonly #pending = new Map<OptimisticKey, Operation>();
  #closed = false;

  constructor(store: AppStore) {
    this.#store = store;
  }

  /**
   * Shows the change at once and starts the action when the earlier ones on the same object are
   * through. Asking again for the same `intent` joins the latest operation. Pass false for
   * `commitOnSuccess` when the action itself, or a later event, brings the result into the store.
   */
  run<Input, Result>(
    key: OptimisticKey,
    change: OptimisticChange<Input>,
    action: () => Promise<Result>,
    intent: string = key,
    commitOnSuccess = true,
  ): Promise<Result> {
    if (this.#closed) return Promise.reject(cancelled());
    const previous = this.#pending.get(key);
    // Who names the same object and intent runs the same action, and so gets the same result.
    if (previous?.intent === intent) return previous.promise as Promise<Result>;
    const { promise, resolve } = Promise.withResolvers<Result>();
    const operation: Operation = { intent, promise };
    this.#pending.set(key, operation);
    const running = this.#perform(change, previous, action, commitOnSuccess).finally(() => {
      if (this.#pending.get(key) === operation) this.#pending.delete(key);
    });
    resolve(running);
    return promise;
  }

  /** Actions that run already go on, but nothing of them is kept here. */
  dispose(): void {
    this.#closed = true;
    this.#pending.clear();
    this.#store.clearProjections();
  }

  async #perform<Input, Result>(
    { select, change, equal }: OptimisticChange<Input>,
    previous: Operation | undefined,
    action: () => Promise<Result>,
    commitOnSuccess: boolean,
  ): Promise<Result> {
    const projection = this.#store.projectOn(select, change, equal);
    try {
      if (previous) await previous.promise.catch(() => {});
      if (this.#closed) throw cancelled();
      const result = await action();
      this.#end(projection, commitOnSuccess && result !== false);
      return result;
    } catch (error) {
      this.#end(projection, isOutcomeUnknown(error));
      throw error;
    }
  }

  #end(projection: ProjectionHandle, keep: boolean): void {
    if (keep && !this.#closed) projection.commit();
    else projection.rollback();
  }
}

function cancelled(): Error {
  return new Error('operation-cancelled');
}
