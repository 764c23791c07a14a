import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { log } from '../../log/log.ts';
import type { StoredMessageQueue } from './queue-readers.ts';
import { NO_QUEUE, type QueueState, storedQueueOf, WRITE_FAILED } from './queue-state.ts';

export interface SavedQueueOptions {
  /** Null: nothing waits any more. */
  readonly persist: (queue: StoredMessageQueue | null) => void;
  readonly changed: (queue: QueueState) => void;
}

export type QueueChange = Partial<QueueState>;

/** Holds the queue of one chat. A change counts, and shows, only once it is saved. */
export class SavedQueue {
  readonly #options: SavedQueueOptions;
  #state: QueueState;

  constructor(options: SavedQueueOptions, state: QueueState) {
    this.#options = options;
    this.#state = state;
  }

  get state(): QueueState {
    return this.#state;
  }

  save(change: QueueChange): void {
    const next = { ...this.#state, ...change };
    const state = next.items.length === 0 ? NO_QUEUE : next;
    if (state === NO_QUEUE && this.#state === NO_QUEUE) return;
    try {
      this.#options.persist(state === NO_QUEUE ? null : storedQueueOf(state));
    } catch (error) {
      throw new VerdalError(WRITE_FAILED, undefined, { cause: error });
    }
    this.#show(state);
  }

  /** For a change that nobody waits for. False: it was not saved, and the queue pauses and says so. */
  attempt(change: QueueChange): boolean {
    return this.#saveOrPause(change, {});
  }

  /** For what has happened already, and holds whether it can be saved or not. */
  record(change: QueueChange): void {
    this.#saveOrPause(change, change);
  }

  /** What is stored of it has gone already. */
  forget(): void {
    if (this.#state !== NO_QUEUE) this.#show(NO_QUEUE);
  }

  /** What is stored stays for the next start. */
  close(): void {
    this.#state = NO_QUEUE;
  }

  #saveOrPause(change: QueueChange, unsaved: QueueChange): boolean {
    try {
      this.save(change);
      return true;
    } catch (error) {
      log(`a queue was not saved: ${messageOf(error instanceof Error ? error.cause : error)}`);
      this.#show({ ...this.#state, ...unsaved, paused: 'error', error: WRITE_FAILED });
      return false;
    }
  }

  #show(state: QueueState): void {
    this.#state = state;
    this.#options.changed(state);
  }
}
