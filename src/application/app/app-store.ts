/**
 * The state of one computer's application in a window. Changes that the main process has not
 * confirmed yet lie over it as projections: taking one away leaves no trace of it.
 */
import { Emitter } from '../../shared/emitter.ts';
import type { AppState } from './app-state.ts';

export type StateChange = Partial<AppState>;
export type Projection = (state: AppState) => StateChange;
export type Equality<Value> = (a: Value, b: Value) => boolean;

/** Only the first call of either has an effect. */
export interface ProjectionHandle {
  /** Makes the change part of the state, computed again from what the state is by now. */
  commit(): void;
  rollback(): void;
}

const INERT_HANDLE: ProjectionHandle = { commit: () => {}, rollback: () => {} };

export class AppStore {
  #state: AppState;
  #snapshot: AppState;
  readonly #projections = new Map<symbol, Projection>();
  readonly #changes = new Emitter<void>();
  #disposed = false;

  constructor(initial: AppState) {
    this.#state = initial;
    this.#snapshot = initial;
  }

  /** What the screens show: the state with every projection over it. */
  get = (): AppState => this.#snapshot;

  /** The state without projections, for decisions that a mere expectation must not sway. */
  getAuthoritative(): AppState {
    return this.#state;
  }

  /** The listener is told that something was published, also when nothing changed by it. */
  subscribe = (listener: () => void): (() => void) => {
    if (this.#disposed) return () => {};
    return this.#changes.subscribe(listener);
  };

  select<Value>(
    selector: (state: AppState) => Value,
    listener: (value: Value, previous: Value) => void,
    equal: Equality<Value> = Object.is,
  ): () => void {
    let value = selector(this.#snapshot);
    return this.subscribe(() => {
      const previous = value;
      const next = selector(this.#snapshot);
      if (equal(previous, next)) return;
      value = next;
      listener(next, previous);
    });
  }

  /** A function is given the authoritative state, never the projected one. */
  patch(change: StateChange | Projection): void {
    this.replace(
      shallowMerge(this.#state, typeof change === 'function' ? change(this.#state) : change),
    );
  }

  replace(state: AppState): void {
    if (this.#disposed || state === this.#state) return;
    this.#state = state;
    this.#publish();
  }

  project(projection: Projection): ProjectionHandle {
    return this.#add(projection, projection);
  }

  /** Computes the change anew only when the selected part of the state has changed. */
  projectOn<Input>(
    select: (state: AppState) => Input,
    change: (input: Input) => StateChange,
    equal: Equality<Input> = Object.is,
  ): ProjectionHandle {
    let last: { readonly input: Input; readonly change: StateChange } | undefined;
    const projection: Projection = state => {
      const input = select(state);
      if (!last || !equal(last.input, input)) last = { input, change: change(input) };
      return last.change;
    };
    return this.#add(projection, state => change(select(state)));
  }

  clearProjections(): void {
    if (this.#projections.size === 0) return;
    this.#projections.clear();
    this.#publish();
  }

  /** The last snapshot stays readable. */
  dispose(): void {
    if (this.#disposed) return;
    this.#disposed = true;
    this.clearProjections();
    this.#changes.clear();
  }

  #add(projection: Projection, commit: Projection): ProjectionHandle {
    if (this.#disposed) return INERT_HANDLE;
    // One that can't be applied now fails here, before anything has changed.
    projection(this.#snapshot);
    const key = Symbol('projection');
    this.#projections.set(key, projection);
    this.#publish();
    return {
      commit: () => {
        if (!this.#projections.delete(key)) return;
        this.#state = withProjection(this.#state, commit);
        this.#publish();
      },
      rollback: () => {
        if (this.#projections.delete(key)) this.#publish();
      },
    };
  }

  #publish(): void {
    let snapshot = this.#state;
    for (const projection of this.#projections.values()) {
      snapshot = withProjection(snapshot, projection);
    }
    this.#snapshot = snapshot;
    this.#changes.emit();
  }
}

/** What a projection changes may be gone by now: everything else still has to be shown. */
function withProjection(state: AppState, projection: Projection): AppState {
  try {
    return shallowMerge(state, projection(state));
  } catch (error) {
    console.error('a projection could not be applied', error);
    return state;
  }
}

/**
 * The base itself when the change brings nothing new, so that who compares by identity sees that
 * nothing happened.
 */
function shallowMerge<Base extends object>(base: Base, change: Partial<Base>): Base {
  for (const key in change) {
    if (!Object.is(base[key], change[key])) return { ...base, ...change };
  }
  return base;
}
