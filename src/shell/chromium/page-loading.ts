/** Opens pages in a window and tells how that went. */
import { PageLoadError, type WindowEvent } from '../shell.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/** The numbers under which browsers know the failures that a user may meet. */
const FAILURES: Readonly<Record<string, number>> = {
  'net::ERR_ABORTED': -3,
  'net::ERR_FILE_NOT_FOUND': -6,
  'net::ERR_TIMED_OUT': -7,
  'net::ERR_CONNECTION_RESET': -101,
  'net::ERR_CONNECTION_REFUSED': -102,
  'net::ERR_NAME_NOT_RESOLVED': -105,
  'net::ERR_ADDRESS_UNREACHABLE': -109,
};
const FAILED = -2;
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
      if (errorText === NO_PAGE) throw new PageLoadError('net::ERR_FILE_NOT_FOUND');
      if (errorText) throw new PageLoadError(errorText);
      // Without a new document it was a step within the page, which loads nothing.
      if (loaderId) await Promise.race([documents.wait(loaderId), interrupted.promise]);
    } finally {
      documents.stop();
      if (this.#interrupt === interrupted.reject) this.#address = undefined;
    }
  }

  /** Fails the load that is under way, if there is one. */
  interrupt(reason: string): void {
    this.#interrupt(new PageLoadError(reason));
  }
}

class LoadedDocuments {
  readonly #waiting = new Map<string, () => void>();
  readonly stop: () => void;

  constructor(session: ProtocolSession) {
    this.stop = session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
      if (name === 'load') this.#waiting.get(loaderId)?.();
    });
  }

  wait(loaderId: string): Promise<void> {
    return new Promise(resolve => this.#waiting.set(loaderId, resolve));
  }
}

export function loadFailure(description: string): Extract<WindowEvent, { type: 'load-failed' }> {
  return { type: 'load-failed', code: FAILURES[description] ?? FAILED, description };
}
