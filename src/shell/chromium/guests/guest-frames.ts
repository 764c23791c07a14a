/** All documents of a guest page, wherever the browser runs them. */
import type { ProtocolSession } from '../protocol-connection.ts';

export class GuestFrames {
  readonly #page: ProtocolSession;
  readonly #prepare: (session: ProtocolSession) => void;
  readonly #frames = new Set<string>();

  /** `prepare` gets the page's session, and that of each frame which has a process of its own. */
  constructor(page: ProtocolSession, prepare: (session: ProtocolSession) => void) {
    this.#page = page;
    this.#prepare = prepare;
    this.#follow(page);
  }

  contains(frame: string): boolean {
    return this.#frames.has(frame);
  }

  #follow(session: ProtocolSession): void {
    session.on('Page.frameAttached', ({ frameId }) => this.#frames.add(frameId));
    session.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.#frames.delete(frameId);
    });
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      this.#frames.add(targetInfo.targetId);
      this.#follow(this.#page.attached(sessionId));
    });
    session.tell('Page.enable');
    this.#prepare(session);
    session.tell('Target.setAutoAttach', {
      autoAttach: true,
      // Workers would wait as well, and for ever.
      waitForDebuggerOnStart: false,
      flatten: true,
      filter: [{ type: 'iframe' }],
    });
    session.tell('Runtime.runIfWaitingForDebugger');
  }
}
