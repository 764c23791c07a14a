import type { ProtocolSession } from './protocol-connection.ts';

/** A frame as the browser itself tells it, so no page can pretend to be another. */
export interface PageFrame {
  readonly main: boolean;
  readonly url: string;
}

/** The frames of one page, and which of them a script runs in. */
export class PageFrames {
  readonly #mainFrame: string;
  readonly #urls = new Map<string, string>();
  /** Script contexts of the bridge's world. */
  readonly #contexts = new Map<number, string>();

  constructor(session: ProtocolSession, mainFrame: string, bridgeWorld: string) {
    this.#mainFrame = mainFrame;
    session.on('Page.frameAttached', ({ frameId }) => this.#urls.set(frameId, 'about:blank'));
    session.on('Page.frameNavigated', ({ frame }) => {
      this.#urls.set(frame.id, frame.url + (frame.urlFragment ?? ''));
    });
    session.on('Page.navigatedWithinDocument', ({ frameId, url }) => this.#urls.set(frameId, url));
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      // A frame that moves to another process stays in the page.
      if (reason === 'remove') this.#urls.delete(frameId);
    });
    session.on('Runtime.executionContextCreated', ({ context }) => {
      if (context.name === bridgeWorld) this.#contexts.set(context.id, context.auxData.frameId);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#contexts.delete(executionContextId);
    });
    session.on('Runtime.executionContextsCleared', () => this.#contexts.clear());
  }

  get mainUrl(): string {
    return this.#urls.get(this.#mainFrame) ?? '';
  }

  /** The frame of a bridge; nothing once its document is gone. */
  ofBridge(context: number): PageFrame | undefined {
    const frame = this.#contexts.get(context);
    const url = frame && this.#urls.get(frame);
    return url === undefined ? undefined : { main: frame === this.#mainFrame, url };
  }

  contains(frame: string): boolean {
    return this.#urls.has(frame);
  }
}
