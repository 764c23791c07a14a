/**
 * Saves what the user types, each field by itself and once it has rested. A field has one save under
 * way at a time; of those that wait behind it only the last one counts.
 */

/** Answers false when nothing was saved; what stood in the way goes to `onCause`. */
export type Save = (onCause: (cause: unknown) => void) => Promise<unknown>;

export type SaveState = 'idle' | 'saving' | 'saved' | 'error';

const DELAY_MS = 600;

interface Failed {
  readonly save: Save;
  readonly error: unknown;
}

export class SaveScheduler {
  readonly #delayMs: number;
  readonly #pending = new Map<string, { readonly save: Save; readonly timer: unknown }>();
  readonly #running = new Map<string, Promise<void>>();
  readonly #next = new Map<string, Save>();
  readonly #failed = new Map<string, Failed>();
  readonly #listeners = new Set<() => void>();
  #state: SaveState = 'idle';

  constructor(delayMs = DELAY_MS) {
    this.#delayMs = delayMs;
  }

  readonly state = (): SaveState => this.#state;

  /** Of the field that failed first. */
  get error(): unknown {
    return this.#failed.values().next().value?.error;
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  schedule(key: string, save: Save): void {
    this.#forgetPending(key);
    const timer = setTimeout(() => this.#runPending(key), this.#delayMs);
    this.#pending.set(key, { save, timer });
    this.#update();
  }

  /** The field has gone back to what is stored. */
  cancel(key: string): void {
    this.#forgetPending(key);
    this.#update();
  }

  /** Saves all that waits. Answers whether everything is saved now. */
  async flush(): Promise<boolean> {
    while (this.#pending.size + this.#running.size > 0) {
      for (const key of [...this.#pending.keys()]) this.#runPending(key);
      await Promise.all(this.#running.values());
    }
    return this.#failed.size === 0;
  }

  /** The same, with what has failed before. */
  retry(): Promise<boolean> {
    for (const [key, { save }] of [...this.#failed]) {
      if (!this.#pending.has(key) && !this.#running.has(key)) this.#start(key, save);
    }
    this.#update();
    return this.flush();
  }

  #runPending(key: string): void {
    const save = this.#pending.get(key)?.save;
    this.#forgetPending(key);
    if (!save) return;
    if (this.#running.has(key)) this.#next.set(key, save);
    else this.#start(key, save);
    this.#update();
  }

  #forgetPending(key: string): void {
    clearTimeout(this.#pending.get(key)?.timer as number | undefined);
    this.#pending.delete(key);
  }

  #start(key: string, save: Save): void {
    this.#running.set(key, this.#run(key, save));
  }

  async #run(key: string, save: Save): Promise<void> {
    let cause: unknown;
    try {
      await Promise.resolve();
      const saved = await save(error => {
        cause = error;
      });
      if (saved === false) this.#failed.set(key, { save, error: cause });
      else this.#failed.delete(key);
    } catch (error) {
      this.#failed.set(key, { save, error });
    }
    this.#running.delete(key);
    const next = this.#next.get(key);
    this.#next.delete(key);
    if (next) this.#start(key, next);
    this.#update();
  }

  #update(): void {
    const state = this.#currentState();
    if (state === this.#state) return;
    this.#state = state;
    for (const listener of this.#listeners) listener();
  }

  #currentState(): SaveState {
    if (this.#pending.size + this.#running.size > 0) return 'saving';
    return this.#failed.size > 0 ? 'error' : 'saved';
  }
}
