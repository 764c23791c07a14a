/**
 * Shares one start among all who ask: a success is kept for good, a failure reaches those who waited
 * and lets the next caller try again.
 */
export function singleFlight<T>(start: () => T | PromiseLike<T>): () => Promise<T> {
  let held: Promise<T> | undefined;
  return () => {
    if (held) return held;
    const run = Promise.try(start);
    held = run;
    run.catch(() => {
      if (held === run) held = undefined;
    });
    return run;
  };
}

/** Lets callers join the run that a key has under way; once it settles, the next one starts anew. */
export class InFlight<T, Key = string> {
  readonly #runs = new Map<Key, Promise<T>>();

  run(key: Key, start: () => Promise<T>): Promise<T> {
    const held = this.#runs.get(key);
    if (held) return held;
    const run = start();
    this.#runs.set(key, run);
    const drop = () => {
      if (this.#runs.get(key) === run) this.#runs.delete(key);
    };
    run.then(drop, drop);
    return run;
  }

  pending(key: Key): Promise<T> | undefined {
    return this.#runs.get(key);
  }

  /** Later callers start their own run; those who wait keep the old one. No key means every key. */
  forget(key?: Key): void {
    if (key === undefined) this.#runs.clear();
    else this.#runs.delete(key);
  }
}
