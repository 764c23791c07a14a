import { AsyncLocalStorage } from 'node:async_hooks';
import { singleFlight } from '../../shared/single-flight.ts';

/**
 * A service that starts when it is first needed, once for all who need it, and runs to the end.
 * `start` imports its code: loaded any sooner, that would hold up the first window.
 */
export class OnDemand<Service> {
  readonly #start: () => Promise<Service>;
  readonly #stop: (service: Service) => unknown;
  #starting: Promise<Service> | undefined;
  #running: Service | undefined;
  #isClosed = false;

  constructor(start: () => Promise<Service>, stop: (service: Service) => unknown = () => {}) {
    // It outlives the call that needs it first, and so must the dialogs that it opens.
    const outsideCalls = AsyncLocalStorage.snapshot();
    this.#start = singleFlight(async () => {
      this.#running = await outsideCalls(start);
      return this.#running;
    });
    this.#stop = stop;
  }

  /** A start that failed is tried again by the next call. */
  readonly load = async (): Promise<Service> => {
    if (!this.#running) {
      this.#assertOpen();
      this.#starting = this.#start();
      await this.#starting;
      this.#assertOpen();
    }
    return this.#start();
  };

  /** Undefined until it was needed: nothing of it can be at work then. */
  get running(): Service | undefined {
    return this.#running;
  }

  /** Waits for a start that is under way: what closes after this must not be used by it. */
  async close(): Promise<void> {
    this.#isClosed = true;
    if (!this.#running) await Promise.allSettled([this.#starting]);
    if (this.#running) await this.#stop(this.#running);
  }

  #assertOpen(): void {
    if (this.#isClosed) throw new Error('application-closing');
  }
}
