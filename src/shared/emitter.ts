export type Listener<T> = (value: T) => void;

/** A set of listeners. One that fails is reported and never stops the others. */
export class Emitter<T> {
  readonly #listeners = new Set<Listener<T>>();
  readonly #report: (error: unknown) => void;

  constructor(report = (error: unknown) => console.error('event listener failed', error)) {
    this.#report = report;
  }

  get size(): number {
    return this.#listeners.size;
  }

  /** Gives the function that ends the subscription. */
  subscribe(listener: Listener<T>): () => void {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /** Reaches those who listened when it began, whatever they subscribe or drop meanwhile. */
  emit(value: T): void {
    for (const listener of [...this.#listeners]) {
      try {
        listener(value);
      } catch (error) {
        this.#report(error);
      }
    }
  }

  clear(): void {
    this.#listeners.clear();
  }
}

/** What an emitter does about a listener that fails. */
export function reporting(message: string): Listener<unknown> {
  return error => console.error(message, error);
}
