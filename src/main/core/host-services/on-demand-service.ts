import { singleFlight } from '../../../shared/single-flight.ts';

/**
 * A service that starts when it is first needed, once for all who need it, and runs to the end. Its
 * code should be loaded no sooner: it would hold up the first window.
 */
export class OnDemandService<Handle extends { close(): Promise<void> }> {
  /** A start that failed is tried again by the next call. */
  readonly ensure: () => Promise<void>;
  #running: Handle | null = null;
  #closed = false;

  constructor(start: () => Promise<Handle>) {
    this.ensure = singleFlight(async () => {
      const handle = await start();
      if (this.#closed) {
        await handle.close();
        throw new Error('application-closing');
      }
      this.#running = handle;
    });
  }

  get running(): Handle | null {
    return this.#running;
  }

  async close(): Promise<void> {
    this.#closed = true;
    await this.#running?.close();
  }
}
