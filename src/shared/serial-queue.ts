/** Runs the work of one key one after another, and that of different keys side by side. */
export class SerialQueue<Key = string> {
  readonly #tails = new Map<Key, Promise<unknown>>();

  /** Gives the outcome of `work`. That of earlier work reaches only those who asked for it. */
  run<T>(key: Key, work: () => T | PromiseLike<T>): Promise<T> {
    const previous = this.#tails.get(key) ?? Promise.resolve();
    // Called without the earlier outcome, which `work` could take for an argument of its own.
    const start = () => work();
    const run = previous.then(start, start);
    this.#tails.set(key, run);
    const forget = () => {
      if (this.#tails.get(key) === run) this.#tails.delete(key);
    };
    run.then(forget, forget);
    return run;
  }
}
