/**
 * Saves what the user edits shortly after the last change of each field, and shows one state for
 * all of them. Whoever leaves the fields calls `flush`: nothing that was typed waits any longer.
 */
import { Emitter } from '../../shared/emitter.ts';
import type { OnFailure } from './call-failures.ts';

const SAVE_DELAY_MS = 600;

/** Answers false, or fails, where the change wasn't saved; it may first tell why. */
export type Save = (onCause: OnFailure) => Promise<unknown>;

export type SaveState = 'idle' | 'saving' | 'saved' | 'error';

interface Waiting {
  readonly save: Save;
  readonly timer: ReturnType<typeof setTimeout>;
}

interface Failed {
  readonly save: Save;
  readonly error: unknown;
}

export class SaveScheduler {
  readonly #delay: number;
  readonly #waiting = new Map<string, Waiting>();
  readonly #running = new Map<string, Promise<void>>();
  /** The newest save of a field whose older one is still running. */
  readonly #next = new Map<string, Save>();
  readonly #failed = new Map<string, Failed>();
  readonly #changes = new Emitter<void>();
  #state: SaveState = 'idle';

  constructor(delay = SAVE_DELAY_MS) {
    this.#delay = delay;
  }

  get state(): SaveState {
    return this.#state;
  }

  /** Why the first of the fields that aren't saved isn't. */
  get error(): unknown {
    return this.#failed.values().next().value?.error;
  }

  subscribe = (listener: () => void): (() => void) => this.#changes.subscribe(listener);

  /** Takes the place of a save of this field that hasn't begun. */
  schedule(field: string, save: Save): void {
    clearTimeout(this.#waiting.get(field)?.timer);
    const timer = setTimeout(() => this.#run(field), this.#delay);
    this.#waiting.set(field, { save, timer });
    this.#update();
  }

  /** Saves now whatever waits. Answers whether everything is saved. */
  async flush(): Promise<boolean> {
    while (this.#waiting.size > 0 || this.#running.size > 0) {
      for (const field of [...this.#waiting.keys()]) this.#run(field);
      await Promise.all(this.#running.values());
    }
    return this.#failed.size === 0;
  }

  /** Also what has failed before. */
  retry(): Promise<boolean> {
    for (const [field, { save }] of [...this.#failed]) {
      if (!this.#waiting.has(field) && !this.#running.has(field)) this.#start(field, save);
    }
    this.#update();
    return this.flush();
  }

  #run(field: string): void {
    const waiting = this.#waiting.get(field);
    if (!waiting) return;
    clearTimeout(waiting.timer);
    this.#waiting.delete(field);
    if (this.#running.has(field)) this.#next.set(field, waiting.save);
    else this.#start(field, waiting.save);
    this.#update();
  }

  #start(field: string, save: Save): void {
    const running = this.#perform(field, save).then(() => {
      this.#running.delete(field);
      const next = this.#next.get(field);
      this.#next.delete(field);
      if (next) this.#start(field, next);
      this.#update();
    });
    this.#running.set(field, running);
  }

  async #perform(field: string, save: Save): Promise<void> {
    let cause: unknown;
    try {
      const saved = await save(error => {
        cause = error;
      });
      if (saved === false) this.#failed.set(field, { save, error: cause });
      else this.#failed.delete(field);
    } catch (error) {
      this.#failed.set(field, { save, error });
    }
  }

  #update(): void {
    const busy = this.#waiting.size > 0 || this.#running.size > 0;
    const state = busy ? 'saving' : this.#failed.size > 0 ? 'error' : 'saved';
    if (state === this.#state) return;
    this.#state = state;
    this.#changes.emit();
  }
}
