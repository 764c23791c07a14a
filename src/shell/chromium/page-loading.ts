/** Opens pages in a window and tells how that went. */
import type { PageLoadError } from '../shell.ts';
import { loadError } from './load-errors.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** An answer that only says that there is none, as for a file that is missing. */
const NO_PAGE = 'net::ERR_HTTP_RESPONSE_CODE_FAILURE';

export class PageLoader {
  readonly #session: ProtocolSession;
  #address: string | undefined;
  #interrupt: (error: PageLoadError) => void = () => {};

  constructor(session: ProtocolSession) {
    this.#session = session;
  }

  /** What the window is on its way to. */
  get address(): string | undefined {
    return this.#address;
  }

  /** Settles when the page has loaded with all that it names. `prepare` comes before its first line. */
  async load(address: string, prepare: () => Promise<void>): Promise<void> {
    this.interrupt('net::ERR_ABORTED');
    const interrupted = Promise.withResolvers<never>();
    interrupted.promise.catch(() => {});
    this.#interrupt = interrupted.reject;
    this.#address = address;
    const documents = new LoadedDocuments(this.#session);
    try {
      await Promise.race([prepare(), interrupted.promise]);
      const navigated = this.#session.send('Page.navigate', { url: address });
      const { errorText, loaderId } = await Promise.race([navigated, interrupted.promise]);
      if (errorText === NO_PAGE) throw loadError('net::ERR_FILE_NOT_FOUND');
      if (errorText) throw loadError(errorText);
      // Without a new document it was a step within the page, which loads nothing.
      if (loaderId) await Promise.race([documents.wait(loaderId), interrupted.promise]);
    } finally {
      documents.stop();
      if (this.#interrupt === interrupted.reject) this.#address = undefined;
    }
  }

  /** Fails the load that is under way, if there is one. */
  interrupt(reason: string): void {
    this.#interrupt(loadError(reason));
  }
}

class LoadedDocuments {
  /** A small page has loaded before anybody knows that it is the one to wait for. */
  readonly #loads = new Map<string, PromiseWithResolvers<void>>();
  readonly stop: () => void;

  constructor(session: ProtocolSession) {
    this.stop = session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
      if (name === 'load') this.#loadOf(loaderId).resolve();
    });
  }

  wait(loaderId: string): Promise<void> {
    return this.#loadOf(loaderId).promise;
  }

  #loadOf(loaderId: string): PromiseWithResolvers<void> {
    const load = this.#loads.get(loaderId) ?? Promise.withResolvers<void>();
    this.#loads.set(loaderId, load);
    return load;
  }
}
