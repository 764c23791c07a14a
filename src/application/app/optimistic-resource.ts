/**
 * A value that one screen loads for itself, shown with the user's changes before they are made. What
 * the store holds is changed by `OptimisticRunner` instead.
 */
import { isOutcomeUnknown, VerdalError } from '../../domain/ports/port-errors.ts';
import { Emitter, type Listener } from '../../shared/emitter.ts';

export interface ResourceSnapshot<Value> {
  /** The last that was loaded, with every change that is under way; null until the first load. */
  readonly value: Value | null;
  /** What the last load failed with; null when it didn't. */
  readonly error: unknown;
  readonly loading: boolean;
}

type Change<Value> = (value: Value) => Value;

export class OptimisticResource<Value> {
  /** Another one may take its place at any time. */
  load: () => Promise<Value>;
  #live = true;
  /** Grows with everything that makes the answer of an earlier load too old. */
  #revision = 0;
  #base: Value | null = null;
  readonly #changes = new Map<symbol, Change<Value>>();
  /** The newest change, after all before it; never fails. */
  #tail: Promise<unknown> = Promise.resolve();
  readonly #snapshots = new Emitter<ResourceSnapshot<Value>>();

  /** Nothing is loaded before the first `refresh`. */
  constructor(load: () => Promise<Value>, listener: Listener<ResourceSnapshot<Value>>) {
    this.load = load;
    this.#snapshots.subscribe(listener);
  }

  /** Answers what was loaded, also when something newer is shown by then. */
  async refresh(): Promise<Value | null> {
    if (!this.#live) return null;
    const revision = ++this.#revision;
    const isCurrent = () => this.#live && revision === this.#revision;
    this.#publish({ loading: true });
    try {
      const value = await this.load();
      if (isCurrent()) {
        this.#base = value;
        this.#publish();
      }
      return value;
    } catch (error) {
      if (isCurrent()) this.#publish({ error });
      throw error;
    }
  }

  /**
   * Shows the change at once and makes it with `run`, one after another. It is taken back when `run`
   * fails or answers false.
   */
  mutate<Result>(change: Change<Value>, run: () => Promise<Result>): Promise<Result> {
    if (!this.#live) return Promise.reject(cancelled());
    const token = Symbol();
    this.#revision++;
    this.#changes.set(token, change);
    const made = this.#tail.then(() => this.#make(token, run));
    this.#tail = made.catch(() => {});
    this.#publish();
    return made;
  }

  dispose(): void {
    this.#live = false;
    this.#revision++;
    this.#changes.clear();
    this.#snapshots.clear();
  }

  async #make<Result>(token: symbol, run: () => Promise<Result>): Promise<Result> {
    if (!this.#live) throw cancelled();
    let result: Result;
    try {
      result = await run();
    } catch (error) {
      // It may well have been made: only a later load can tell.
      this.#finish(token, isOutcomeUnknown(error));
      throw error;
    }
    const isDone = result !== false;
    this.#finish(token, isDone);
    if (isDone) await this.refresh().catch(() => {});
    return result;
  }

  #finish(token: symbol, keep: boolean): void {
    if (!this.#live) return;
    this.#revision++;
    const change = this.#changes.get(token);
    if (keep && change && this.#base !== null) this.#base = change(this.#base);
    this.#changes.delete(token);
    this.#publish();
  }

  #publish({ error = null, loading = false }: { error?: unknown; loading?: boolean } = {}): void {
    if (!this.#live) return;
    const base = this.#base;
    const value =
      base === null
        ? null
        : [...this.#changes.values()].reduce<Value>((shown, change) => change(shown), base);
    this.#snapshots.emit({ value, error, loading });
  }
}

function cancelled(): VerdalError {
  return new VerdalError('operation-cancelled');
}
