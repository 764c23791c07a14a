import { Emitter } from '../../src/shared/emitter.ts';

/** Values by key, each with listeners of its own: a change of one draws nothing else again. */
export class ScopedUiStore {
  readonly #values = new Map<string, unknown>();
  readonly #changes = new Map<string, Emitter<void>>();

  /** A key belongs to one component, and so always holds values of one type. */
  get<Value>(key: string, fallback: Value): Value {
    return this.#values.has(key) ? (this.#values.get(key) as Value) : fallback;
  }

  set(key: string, value: unknown): void {
    if (this.#values.has(key) && Object.is(this.#values.get(key), value)) return;
    this.#values.set(key, value);
    this.#changes.get(key)?.emit();
  }

  subscribe(key: string, listener: () => void): () => void {
    const changes = this.#changes.get(key) ?? new Emitter<void>();
    this.#changes.set(key, changes);
    const unsubscribe = changes.subscribe(listener);
    return () => {
      unsubscribe();
      if (changes.size === 0 && this.#changes.get(key) === changes) this.#changes.delete(key);
    };
  }
}
